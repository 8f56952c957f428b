import { nextTick } from 'vue'
import { BASE_CONFIG } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { LazyJsInitializer } from '@/shell/update/LazyJsInitializer'
import { networkOf } from '../data/networks'

type Network = 'facebook' | 'twitter'

interface Scripts {
  FB?: { XFBML: { parse(box: Element): void } }
  twttr?: { widgets: { load(box: Element): void } }
}
const scripts = globalThis as Scripts

/** The names of the script elements. */
const ids = { facebook: 'facebook-sdk-script', twitter: 'twitter-wjs' }

const urlOf = (network: Network) => BASE_CONFIG.settings.socialEmbedScriptUrls.find((url) => networkOf(url) === network)

/** Lets the network's script draw what the box marks. Without it the box stays as it is. */
async function draw(network: Network, box: Element) {
  const url = urlOf(network)
  if (!url) return
  try {
    await LazyJsInitializer.loadScript(ids[network], url, true, true)
    await nextTick()
    if (network === 'facebook') scripts.FB?.XFBML.parse(box)
    else scripts.twttr?.widgets.load(box)
  } catch (error) {
    zvRemoteLogger.error(`ExternalContentController: The script of ${network} could not be used`, error)
  }
}

/** The scripts with which social networks show their pages elsewhere; only those that the build settings name. */
export const socialScripts = { draw }
