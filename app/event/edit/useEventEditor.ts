import { computed, onScopeDispose, reactive } from 'vue'
import { pictureOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { pickPicture } from '@/document/upload/pickPortrait'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { ZvKeyboardService } from '@/ui/keyboard/ZvKeyboardService'
import { ModalPresenterService, type CloseModal } from '@/ui/modal/ModalPresenterService'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EditedEvent, StoredEvent } from '../data/Event'
import type { EditEventParameters, EditEventResult } from '../dialogs'
import { confirmPast } from './confirmPast'
import { editedFields, missingIn, readyToSend, completed } from './editedEvent'
import { useEventFiles } from './eventFiles'
import { useNotice } from './useNotice'
import { watchOthers } from './watchOthers'
import * as ZvEditEventService from './ZvEditEventService'

interface EventForm extends EditedEvent {
  /** A picture that was chosen, and isn't on the server yet. */
  picked?: DocumentForUploadResult
  /** The new event as it was sent: the answer can be lost, with the app or on its way. */
  sentAsNew?: EditedEvent
}

/** The id of the field for the name. */
export const EVENT_NAME = 'edit-event-name'

/** What the editors of polls and of scheduled events have in common. `blank` is the new event, when there is none yet. */
export function useEventEditor(
  { groupWrapper, eventWrapper }: EditEventParameters,
  closeModal: CloseModal<EditEventResult>,
  blank: EditedEvent,
) {
  const { group } = groupWrapper
  const opened: EventForm = eventWrapper ? completed(eventWrapper.event) : blank
  const nameOf = ({ id }: EventForm) => id ?? `${group.id}/${opened.state}`
  const work = useWorkingCopy<EventForm, EditEventResult>({
    name: 'ZvEditEventService',
    record: opened,
    // Others can end the editing while a date or the description is being chosen.
    closeModal: (result) => ModalPresenterService.closeWithUpper(closeModal, result),
    plain: ({ picked, sentAsNew, ...event }) => ({ ...editedFields(event), picked, sentAsNew }),
    isAdding: () => files.isUploading,
    question: t('events.actionsheet.title.confirm_cancel_edit'),
    keep: {
      name: (record) => `event/${nameOf(record)}`,
      except: ['picked'],
    },
  })
  const event = work.copy
  const imageUrl = computed<string | undefined>((shown = opened.imageUrl) =>
    event.picked ? pictureOf(event.picked) : shown,
  )

  const files = useEventFiles(groupWrapper, event)
  const others = watchOthers(group, work.opened, work.close)
  const barOwner = 'EventEditor'
  ZvKeyboardService.activateWorkaroundForHtmlSelects(barOwner)
  onScopeDispose(() => ZvKeyboardService.deactivateWorkaroundForHtmlSelects(barOwner))

  const notice = useNotice(() => nameOf(event))
  const farewell = useNotice(() => `${nameOf(event)}/end`)
  /** Saves the event. What the server has got is not sent as new again, even if a later step has failed. */
  const saveBy = (save: typeof ZvEditEventService.save) => () =>
    work.finish(async ({ picked, sentAsNew, ...form }) => {
      const missing = missingIn(form)
      if (missing) {
        // The message gives the keyboard back to this field.
        if (missing.endsWith('name_missing')) document.getElementById(EVENT_NAME)?.focus()
        return void ZvPopupService.alert(...popupTexts('events.popup', missing))
      }
      const ready = readyToSend(form)
      if (opened.published && !(await confirmPast(ready, opened))) return undefined
      async function load() {
        const newest = await others.loadNewest(ready, sentAsNew)
        if (newest === undefined) event.sentAsNew = ready
        return newest
      }
      const outcome = await save(group, ready, picked, notice, { load, merge: others.merge })
      if (outcome.isDone) return outcome.event
      if (!outcome.event) return undefined
      others.know(outcome.event)
      event.sentAsNew = undefined
      work.saved(outcome.event)
      if (!outcome.imageFailed) event.picked = undefined
      return undefined
    })

  async function choosePicture(clickEvent: Event) {
    const picked = await pickPicture(clickEvent, work.photoPlace())
    if (picked) event.picked = picked
  }

  return reactive({
    event,
    groupWrapper,
    imageUrl,
    files,
    isNew: computed(() => !event.id),
    isOpen: computed(() => Boolean(event.published && !event.canceled)),
    choosePicture,
    save: saveBy(ZvEditEventService.save),
    saveAndPublish: saveBy(ZvEditEventService.saveAndPublish),
    cancelEvent: () => work.finish(() => ZvEditEventService.cancelEvent(group, event as StoredEvent, farewell)),
    deleteEvent: () => work.finish(() => ZvEditEventService.deleteEvent(group, event as StoredEvent, farewell)),
    /** Leaves the editor. That of a canceled event asks nothing: there is no way to save one. */
    cancel: opened.canceled ? () => work.close() : work.cancel,
  })
}
export type EventEditor = ReturnType<typeof useEventEditor>
