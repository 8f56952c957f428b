// A small WebKit browser for journeys, run by gjs. The one that comes with the engine keeps nothing when a program drives it.
import Gtk from 'gi://Gtk?version=3.0'
import WebKit from 'gi://WebKit2?version=4.1'

const [folder] = ARGV
Gtk.init(null)
const context = new WebKit.WebContext({
  website_data_manager: new WebKit.WebsiteDataManager({ base_data_directory: folder, base_cache_directory: folder }),
})
context.set_preferred_languages(['en'])
context.set_automation_allowed(true)
context.connect('automation-started', (_, session) => session.connect('create-web-view', openWindow))
Gtk.main()

function openWindow() {
  const view = new WebKit.WebView({ web_context: context, is_controlled_by_automation: true })
  const settings = view.get_settings()
  settings.hardware_acceleration_policy = WebKit.HardwareAccelerationPolicy.NEVER // nobody looks on
  settings.enable_tabs_to_links = false // as in Safari
  const window = new Gtk.Window({ default_width: 1280, default_height: 800 })
  view.connect('close', () => window.destroy())
  window.connect('destroy', () => Gtk.main_quit())
  window.add(view)
  window.show_all()
  return view
}
