type Point = [x: number, y: number]

/** The whole numbers beside the horizontal lines: 0, and steps up to the highest value or a little more. */
export function ticksFor(highest: number) {
  const least = Math.max(1, highest / 5)
  const power = 10 ** Math.floor(Math.log10(least))
  const step = [1, 2, 5, 10].map((factor) => factor * power).find((each) => each >= least)!
  return Array.from({ length: Math.max(1, Math.ceil(highest / step)) + 1 }, (_, index) => index * step)
}

/** Which of some days have their date below: the first, the last and about as many between as there is room for. */
export function datedDays(count: number, isNarrow: boolean) {
  const last = count - 1
  const wanted = isNarrow ? [3, 2] : [6, 7, 5, 4]
  const parts = Math.min(last, wanted.find((each) => last % each === 0) ?? wanted[0]!)
  return parts > 0 ? Array.from({ length: parts + 1 }, (_, index) => Math.round((index * last) / parts)) : [0]
}

const text = (...numbers: number[]) => numbers.map((number) => number.toFixed(1)).join(' ')
/** How far a smooth line goes on in the direction of its neighbours. */
const TENSION = 0.2

/** The path of a line through some points, none of which lies below `ground`. */
export function pathThrough(points: Point[], isSmooth = false, ground = Infinity) {
  const at = (index: number) => points[Math.max(0, Math.min(points.length - 1, index))]!
  const bend = (index: number, sign: number) => {
    const [[x, y], [x1, y1], [x2, y2]] = [at(index), at(index - 1), at(index + 1)]
    return text(x + sign * TENSION * (x2 - x1), Math.min(ground, y + sign * TENSION * (y2 - y1)))
  }
  return points
    .map((point, index) => {
      if (!index) return `M${text(...point)}`
      return isSmooth ? `C${bend(index - 1, 1)} ${bend(index, -1)} ${text(...point)}` : `L${text(...point)}`
    })
    .join('')
}
