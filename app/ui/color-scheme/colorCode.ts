/** What the server and every app understand: "#" with six digits. */
export const isColorCode = (text: string | undefined) => /^#[\da-f]{6}$/i.test(text ?? '')

/** What somebody has typed or pasted. Many programs and style guides give the digits alone. */
export const typedColor = (text: string) => (isColorCode(`#${text}`) ? `#${text}` : text)
