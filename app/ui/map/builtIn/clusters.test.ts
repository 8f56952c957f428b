/*
 * Checks how clusterPins groups pins at different zooms: pins with a caption stay alone, pins at
 * one address fan out at the last zoom, and no pin gets lost.
 */
import { expect, test } from 'vitest'
import { clusterPins } from './clusters'
import { worldSize, type Point } from './mercator'

const pin = (id: string, latitude: number, longitude: number, caption?: string) => ({
  id,
  latitude,
  longitude,
  caption,
  title: id,
  color: '#000000',
})
const idsOf = (clusters: ReturnType<typeof clusterPins>) =>
  clusters.map(({ pins }) => pins.map(({ id }) => id).join(''))

/** On screen at the last zoom, in pixels. */
const apart = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y) * worldSize(21)

test('pins that would cover each other are one until somebody comes near; none is lost or shown twice', () => {
  // At zoom 6 the first two are a fraction of a pixel apart, at zoom 18 over 300, well beyond the
  // 56 that join pins. The last shares its place with the first, but has a caption.
  const pins = [pin('a', 53.55, 9.99), pin('b', 53.551, 9.991), pin('c', 48.2, 16.37), pin('me', 53.55, 9.99, 'Me')]
  expect(idsOf(clusterPins(pins, 6))).toEqual(['ab', 'c', 'me'])
  expect(idsOf(clusterPins(pins, 18))).toEqual(['a', 'b', 'c', 'me'])

  const colleagues = clusterPins(
    Array.from({ length: 70 }, (_, n) => pin(`${n}`, 53.55, 9.99)),
    21,
  )
  const distances = colleagues.flatMap((one, at) => colleagues.slice(at + 1).map((other) => apart(one, other)))
  expect(Math.min(...distances)).toBeGreaterThan(20)

  const many = Array.from({ length: 1500 }, (_, n) =>
    pin(`${n} `, 47 + ((n * 37) % 700) / 100, 7 + ((n * 53) % 900) / 100),
  )
  for (const zoom of [2, 6, 9, 12, 21]) {
    const found = clusterPins(many, zoom).flatMap(({ pins: members }) => members)
    // The set shows that none is missing, the length below that none came twice.
    expect(new Set(found).size).toBe(1500)
    expect(found).toHaveLength(1500)
  }
})
