/** Hands a text to another app that the user chooses, such as mail or messages. Mails take the subject as well. */
async function share(text: string, subject?: string) {
  const { Share } = await import('@capacitor/share')
  await Share.share({ text, title: subject })
}

export const texts = { share }
