/** Enter on a choice that isn't made yet makes it: browsers would send the form without it. */
export const enterChooses = {
  start: () =>
    document.addEventListener('keydown', (event) => {
      const { target, key } = event
      if (key !== 'Enter' || !(target instanceof HTMLInputElement) || target.type !== 'radio' || target.checked) return
      event.preventDefault()
      target.click()
    }),
}
