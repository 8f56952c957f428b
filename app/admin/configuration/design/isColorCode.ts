/** What the server and every app understand: "#" with six digits. */
export const isColorCode = (text: string | undefined) => /^#[\da-f]{6}$/i.test(text ?? '')
