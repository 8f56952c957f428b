import { Config } from '@/shell/config'

const { Devices } = Config

/** The six classes of window width, narrowest first, with the range of each. */
const ranges: [device: typeof Config.CurrentDevice, query: string][] = [
  [Devices.DEVICE_XSMALL, 'screen and (max-width: 320px)'],
  [Devices.DEVICE_SMALL, 'screen and (min-width: 321px) and (max-width: 480px)'],
  [Devices.DEVICE_MEDIUM, 'screen and (min-width: 481px) and (max-width: 768px)'],
  [Devices.DEVICE_LARGE, 'screen and (min-width: 769px) and (max-width: 992px)'],
  [Devices.DEVICE_XLARGE, 'screen and (min-width: 993px) and (max-width: 1400px)'],
  [Devices.DEVICE_XXLARGE, 'screen and (min-width: 1401px)'],
]

/** Keeps `CurrentDevice` and the matching class of the page's body current. */
export function watchScreenSize() {
  for (const [device, query] of ranges) {
    const media = matchMedia(query)
    const follow = () => {
      if (!media.matches) return
      Config.CurrentDevice = device
      document.body.classList.remove(...ranges.map(([name]) => `eq-screen-${name}`))
      document.body.classList.add(`eq-screen-${device}`)
    }
    media.addEventListener('change', follow)
    follow()
  }
}
