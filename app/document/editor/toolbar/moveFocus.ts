/** The arrow keys go from tool to tool; in menus and grids also up and down. */
export function moveFocus(event: KeyboardEvent) {
  const box = event.currentTarget as HTMLElement
  const target = event.target as HTMLElement
  if (target.matches('input, select')) return
  const tools = [...box.querySelectorAll<HTMLElement>('button:enabled')]
  const columns = tools.filter(({ offsetTop }) => offsetTop === tools[0]!.offsetTop).length
  const isBar = box.matches('[role=toolbar]')
  const step = { ArrowRight: 1, ArrowLeft: -1, ...(!isBar && { ArrowDown: columns, ArrowUp: -columns }) }[event.key]
  if (!step) return
  event.preventDefault()
  const current = tools.indexOf(target)
  tools.at(current < 0 ? 0 : (current + step) % tools.length)?.focus()
}

/** Tab passes a bar in one step on its way to the text: the arrow keys reach the other tools. */
export function joinTabStops(bar: HTMLElement | null) {
  for (const [place, tool] of bar?.querySelectorAll('button').entries() ?? []) tool.tabIndex = place ? -1 : 0
}
