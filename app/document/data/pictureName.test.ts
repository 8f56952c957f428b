/*
 * Checks which file names can serve as the name of a picture. Every row runs twice: by its file
 * name alone, and with a padded caption, which wins each time and comes back trimmed.
 */
import { expect, test } from 'vitest'
import { nameOfPicture } from './pictureName'

test.each([
  ['Sommerfest am Kai.jpg', 'Sommerfest am Kai'],
  ['IMG_2041_Kran 5.HEIC', 'IMG_2041_Kran 5'],
  ['夏祭り.png', '夏祭り'],
  ['IMG_20260704_101530.jpg', undefined],
  ['WhatsApp Image 2026-07-04 at 10.15.30.jpeg', undefined],
  ['Bildschirmfoto vom 2026-07-04 um 10.15.png', undefined],
  ['3f2504e0-4f89-41d3-9a0c-0305e82cabed.jpg', undefined],
  ['', undefined],
])('a picture of the file "%s" is called %s', (filename, expected) => {
  expect(nameOfPicture({ filename })).toBe(expected)
  expect(nameOfPicture({ filename, comment: ' The quay at noon ' })).toBe('The quay at noon')
})
