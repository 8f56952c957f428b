/** Hands a text to another app that the user chooses, such as mail or messages. */
async function share(text: string) {
  const { Share } = await import('@capacitor/share')
  await Share.share({ text })
}

export const texts = { share }
