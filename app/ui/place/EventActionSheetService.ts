import { mdiMapMarkerOutline } from '@quasar/extras/mdi-v7'
import { QIcon } from 'quasar'
import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import { showActions } from '../modal/showActions'

/** What to do with the place of an event or a calendar entry; gives nothing when the user changes their mind. */
const showEventLocationActionSheet = (location: string, clickEvent?: Event) =>
  showActions<'EDIT' | 'DELETE'>(
    () => [h(QIcon, { name: mdiMapMarkerOutline }), '\u00A0', location],
    [
      { text: t('events.asbutton.edit_location'), icon: 'edit', run: () => 'EDIT' },
      { text: t('events.asbutton.delete_location'), icon: 'delete', isNegative: true, run: () => 'DELETE' },
    ],
    clickEvent,
  )

export const EventActionSheetService = { showEventLocationActionSheet }
