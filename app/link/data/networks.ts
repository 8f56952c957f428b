import { isWebAddress } from '@/ui/open-url/isWebAddress'

const networks = ['facebook', 'instagram', 'linkedin', 'twitter', 'xing', 'youtube'] as const
export type SocialNetwork = (typeof networks)[number]

const isOn = (network: SocialNetwork, url: string) =>
  isWebAddress(url) && `.${new URL(url).hostname}`.includes(`.${network}.`)

/** The social network on which a link leads; the first one when its addresses lead to several. */
export const networkOf = (...urls: string[]) => networks.find((network) => urls.some((url) => isOn(network, url)))
