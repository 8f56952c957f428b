import { extend } from 'quasar'
import { computed, onScopeDispose, shallowRef, toRaw, watch } from 'vue'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { effectiveColor } from '@/tenant/tenantColors'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { useForm } from '@/ui/blocks/form'
import { isColorCode } from '@/ui/color-scheme/colorCode'
import { HelpCenterService } from '@/ui/help/HelpCenterService'
import { ofSettings, useTenantForm } from '../useTenantForm'
import { generatedColors } from './colorGeneration'
import type { colorGroups } from './colorGroups'

type ColorName = (typeof colorGroups)[number]['colors'][number]['name']
type Backgrounds = 'backgroundColorScheme' | 'backgroundColorSchemeLight'

/** Whether a colour is still being typed: "#7b2" would pass for one on the way to "#7b2d5e". */
const isHalfTyped = ([name, value]: [string, unknown]) =>
  name.includes('Color') && typeof value === 'string' && !isColorCode(value)

const held = TenantConfigurationService.getTenantProperties

/** What administrators change of the app's look, painted on the whole app as they go. */
export function useDesignConfigurationController() {
  /** The record as it is painted, with all colours that follow from others. */
  const shown = shallowRef(held())
  const isGenerating = shallowRef(false)

  const form = useTenantForm(useForm(), {
    ...ofSettings,
    dropped() {
      isGenerating.value = false
      paint(held())
    },
  })
  const { copy, isChanged } = form

  function paint(record: TenantProperties) {
    try {
      TenantConfigurationService.updateColorTenantProperties(record)
      HelpCenterService.updateSettings(record)
      shown.value = record
    } catch {
      // A main colour is being typed: what was painted last stays until it is one again.
    }
  }

  /** The frame in which the app is painted next: a picker that is dragged tells more colours than a screen can draw. */
  let frame = 0
  function paintSoon() {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      if (!isChanged.value) return void (shown.value = held()) // saved meanwhile, with what others have changed
      const typed = Object.entries(toRaw(copy.value)).filter((entry) => !isHalfTyped(entry))
      paint(extend<TenantProperties>(true, {}, Object.fromEntries(typed)))
    })
  }
  watch(copy, paintSoon, { deep: true })
  onScopeDispose(() => cancelAnimationFrame(frame))
  // Another record came into use, with its own look.
  watch(held, (record) => (isChanged.value ? paintSoon() : (shown.value = record)))

  function generate() {
    const { primaryColor } = copy.value
    if (isGenerating.value && isColorCode(primaryColor)) Object.assign(copy.value, generatedColors(primaryColor!))
  }

  function change(name: ColorName, code: string | undefined) {
    copy.value[name] = code
    if (name === 'primaryColor') generate()
    else isGenerating.value = false
  }

  function changeBackground(list: Backgrounds, index: number, code = '') {
    const colors = copy.value[list] ?? []
    copy.value[list] = Array.from({ length: Math.max(colors.length, index + 1) }, (_, place) =>
      place === index ? code : (colors[place] ?? ''),
    )
    isGenerating.value = false
  }

  /** The palette, which brings its own colours when another one is chosen. */
  const palette = computed({
    get: () => copy.value.colorScheme ?? '',
    set: (colorScheme) =>
      void Object.assign(copy.value, { colorScheme, backgroundColorScheme: [], backgroundColorSchemeLight: [] }),
  })

  return {
    ...form,
    shown,
    isGenerating: computed({
      get: () => isGenerating.value,
      set(isOn) {
        isGenerating.value = isOn
        generate()
      },
    }),
    change,
    changeBackground,
    palette,
    effective: (name: ColorName) =>
      name === 'primaryColor' || name === 'secondaryColor' ? shown.value[name] : effectiveColor(shown.value, name),
  }
}

export type Design = ReturnType<typeof useDesignConfigurationController>
