import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import type { writtenWords } from '@/shell/session/writtenWords'

export type Losses = ReturnType<typeof writtenWords.losses>

/** For the body of a popup, after the sentence that says when they go. */
export const listLosses = (losses: Losses) =>
  h(
    'ul',
    { class: 'zv-popup__names' },
    losses.map((what) => h('li', t(`mysettings.question.loss.${what}`))),
  )
