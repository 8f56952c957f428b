import { ref } from 'vue'
import { zvStorage } from '@/shell/storage/zvStorage'

const KEY = 'hideDraftAndScheduledArticles'
const isHidden = ref(false)

/** Whether drafts are folded away, in all channels at once. */
export const draftsHidden = {
  is: () => isHidden.value,
  /** Takes over what is stored. */
  read: () => void (isHidden.value = Boolean(zvStorage.p[KEY])),
  toggle() {
    isHidden.value = !isHidden.value
    zvStorage.set(KEY, isHidden.value || undefined)
  },
}
