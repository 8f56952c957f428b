/*
 * Draws the picture that a link to a social network gets, a white sign on a coloured tile.
 */
import { mdiFacebook, mdiInstagram, mdiLinkedin, mdiTwitter, mdiYoutube } from '@quasar/extras/mdi-v7'
import type { SocialNetwork } from '../data/networks'

/**
 * The Record type demands a sign for each network, so one added to the list doesn't compile
 * without it.
 */
const signs: Record<SocialNetwork, [drawing: string, color: string]> = {
  facebook: [mdiFacebook, '#1565d8'],
  instagram: [mdiInstagram, '#c13584'],
  linkedin: [mdiLinkedin, '#0a66c2'],
  twitter: [mdiTwitter, '#1576b8'],
  xing: ['M4 6h4l2.5 4.5L7 17H3l3.5-6.5zM16 2h4l-6.5 11.5L18 22h-4l-4.5-8.5z', '#0b6b6b'],
  youtube: [mdiYoutube, '#c4302b'],
}

/** The sign of a social network as a link's picture, as a data address. */
export function networkPicture(network: SocialNetwork) {
  const [drawing, color] = signs[network]
  // The tile reaches from -6 to 30, which leaves a margin around the drawing.
  const tile = `<rect x="-6" y="-6" width="36" height="36" fill="${color}"/><path fill="#fff" d="${drawing}"/>`
  return `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="-6 -6 36 36">${tile}</svg>`)}`
}
