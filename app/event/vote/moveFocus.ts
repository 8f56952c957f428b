const steps: Record<string, { isDown: boolean; by: 'nextElementSibling' | 'previousElementSibling' }> = {
  ArrowUp: { isDown: true, by: 'previousElementSibling' },
  ArrowDown: { isDown: true, by: 'nextElementSibling' },
  ArrowLeft: { isDown: false, by: 'previousElementSibling' },
  ArrowRight: { isDown: false, by: 'nextElementSibling' },
}

/** Arrow keys lead from option to option and from person to person, as the table lies on screen. */
export function moveFocus(event: KeyboardEvent, isTurned: boolean) {
  const step = steps[event.key]
  const cell = (event.target as Element).closest('button')?.parentElement
  const isPerson = cell?.matches('.is-person')
  if (!step || !cell || step.isDown !== (isPerson !== isTurned)) return
  event.preventDefault()
  cell[step.by]?.querySelector('button')?.focus()
}
