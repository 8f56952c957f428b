import { expect, test } from 'vitest'
import { clusterPins } from './clusters'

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

test('pins that would cover each other are one until somebody comes near; none is lost or shown twice', () => {
  const pins = [pin('a', 53.55, 9.99), pin('b', 53.551, 9.991), pin('c', 48.2, 16.37), pin('me', 53.55, 9.99, 'Me')]
  expect(idsOf(clusterPins(pins, 6))).toEqual(['ab', 'c', 'me'])
  expect(idsOf(clusterPins(pins, 18))).toEqual(['a', 'b', 'c', 'me'])

  const many = Array.from({ length: 1500 }, (_, n) =>
    pin(`${n} `, 47 + ((n * 37) % 700) / 100, 7 + ((n * 53) % 900) / 100),
  )
  for (const zoom of [2, 6, 9, 12, 21]) {
    const found = clusterPins(many, zoom).flatMap(({ pins: members }) => members)
    expect(new Set(found).size).toBe(1500)
    expect(found).toHaveLength(1500)
  }
})
