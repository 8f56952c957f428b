/** The shapes of the marks, drawn from their middle. */
const shapes = {
  yes: 'm-6 .5 4 4 8-8',
  no: 'm-4.5-4.5 9 9m0-9-9 9',
  open: 'm-3.2-3.4c0-1.8 1.4-3 3.2-3s3.2 1.2 3.2 2.9c0 2.3-3.2 2.5-3.2 4.8m0 3.6v.1',
}
const shapeOf = (vote?: boolean) => shapes[vote === undefined ? 'open' : vote ? 'yes' : 'no']

export const drawMark = (vote: boolean | undefined, x = 0, y = 0) => `M${x} ${y}${shapeOf(vote)}`
