import { transitionDuration } from '../modal/dialogFrame'

/** Moves the elements up or down by pixels, quickly at first, and leaves them there. */
export function zvAnime({
  targets,
  translateY: [from, to],
}: {
  targets: string
  translateY: [from: number, to: number]
}) {
  const [before, after] = [from, to].map((offset) => `translateY(${offset}px)`) as [string, string]
  const duration = transitionDuration()
  for (const element of document.querySelectorAll<HTMLElement>(targets)) {
    element.animate({ transform: [before, after] }, { duration, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' })
    element.style.transform = to ? after : ''
  }
}
