/** In a toolbar the arrow keys go from tool to tool. */
export function moveFocus(event: KeyboardEvent) {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
  const bar = event.currentTarget as HTMLElement
  if (!step || !(event.target instanceof HTMLElement) || !bar.contains(event.target)) return
  const tools = [...bar.querySelectorAll<HTMLElement>('.zv-tool:enabled')]
  const next = tools.at((tools.indexOf(event.target) + step) % tools.length)
  event.preventDefault()
  next?.focus()
}
