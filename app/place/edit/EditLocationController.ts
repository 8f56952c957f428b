/*
 * Drives the form for one location on a working copy, which the fields, the address search and the
 * saving share. The search writes coordinates straight into the infos of that copy, so saving
 * waits for it before it checks the languages. Saving and removing both run inside work.finish and
 * give the changed map, or undefined where the user declines, something is missing or the call
 * fails.
 */
import { computed, reactive, shallowRef } from 'vue'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { markupText } from '@/ui/modal/markupText'
import { tellIncomplete } from '@/ui/modal/missingName'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { withProgress, withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { PermissionService } from '@/user/roles/PermissionService'
import type { MapEntry, MapView, NewMapEntry } from '../data/Map'
import { MapCacheService } from '../data/MapCacheService'
import type { EditLocationParameters } from '../dialogs'
import { isComplete, useAddressSearch, type EditedInfo } from './addressSearch'

interface LocationForm extends Omit<NewMapEntry, 'infos'> {
  infos: Record<string, EditedInfo>
}

const emptyInfo = (): EditedInfo => ({ title: '', address: '' })

const confirmRemoval = () =>
  ZvPopupService.confirm(
    t('common.notification.title.really_remove_entry'),
    markupText('common.notification.body.really_remove_entry'),
    t('common.button.yes_remove'),
  )

/** Changes one location of a map, or adds one. */
export function useEditLocationController({ map, location }: EditLocationParameters, closeModal: CloseModal<MapView>) {
  // The name under `keep` is made of map and location: location e1 of map m1 has map/m1/e1, a new
  // one map/m1/new.
  const work = useWorkingCopy<LocationForm, MapView>({
    name: 'AddOrEditLocationController',
    record: location ?? { typeId: map.types[0]?.typeId, infos: { [ZvLanguageService.getLanguage()]: emptyInfo() } },
    isNew: !location,
    closeModal,
    keep: { name: `map/${map.id}/${location?.entryId ?? 'new'}` },
  })
  // The search and the two language actions hold this very object, so languages are added and
  // deleted inside it. They would miss another object put in its place.
  const { infos } = work.copy
  const language = shallowRef('')
  const info = computed(() => infos[language.value])
  const search = useAddressSearch(() => infos)

  /** What is wrong with the address in a language. */
  function problemText(key: string) {
    const problem = search.problemOf(key)
    return (
      problem && t(`add-or-edit-map.link.label.${problem === 'unknown' ? 'no_lat_lng_found' : 'map_not_initialized'}`)
    )
  }

  async function save() {
    // Searches under way must end first, and failed ones are tried again, or a good address would
    // count as incomplete for want of its coordinates.
    await search.finish()
    return work.finish(async (form, before) => {
      const incomplete = Object.keys(form.infos).find((key) => !isComplete(form.infos[key]!))
      if (incomplete) return tellIncomplete(incomplete, problemText(incomplete)) as undefined
      if (!(await PermissionService.showReallySaveDialog())) return undefined
      // An entryId tells a stored location from a new one. Only the stored one is sent with its
      // earlier state, which merging needs.
      const send = () =>
        form.entryId
          ? MapCacheService.saveMapEntry(map.id, form as MapEntry, before as MapEntry)
          : MapCacheService.addMapEntry(map.id, form as NewMapEntry)
      return withProgress('save', send).catch(() => undefined) // the service has told the user
    })
  }

  const remove = () =>
    work.finish(async ({ entryId }) => {
      if (!(await confirmRemoval())) return undefined
      const changed = await withSpinner(() => MapCacheService.deleteMapEntry(map.id, entryId!)).catch(() => undefined)
      if (changed) NotificationFactory.success()
      return changed
    })

  return reactive({
    isNew: !location,
    location: work.copy,
    language,
    info,
    addLanguage: (added: string) => void (infos[added] = emptyInfo()),
    // An answer still on its way for a removed language is dropped, as the search no longer finds
    // its info here.
    removeLanguage: (removed: string) => void delete infos[removed],
    /** What is wrong with the address of the language in view. */
    problem: computed(() => problemText(language.value)),
    save,
    remove,
    cancel: work.cancel,
  })
}
