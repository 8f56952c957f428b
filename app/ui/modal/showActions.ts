import { t } from '@/shell/languages/texts'
import type { IconName } from '../directives/ZvIcon.vue'
import { shortName } from '../utilities/shortened'
import type { PopupText } from './markupText'
import { ZvActionSheetService } from './ZvActionSheetService'

export interface SheetAction<Result = unknown> {
  text: string
  /** Stands before the text. */
  icon?: IconName
  /** Shown in red: it deletes something. */
  isNegative?: boolean
  /** Why it can't be chosen now. */
  reason?: string
  run(): Result | Promise<Result>
}

/**
 * Offers actions beside the element that was clicked; those that don't apply are `false`. Resolves with what the chosen
 * one gives, with nothing after a cancel.
 */
export function showActions<Result>(
  title: PopupText | undefined,
  actions: (SheetAction<Result> | false | undefined)[],
  clickEvent?: Event,
) {
  const offered = actions.filter((action) => action !== false && action !== undefined)
  return new Promise<Result | undefined>((resolve) =>
    ZvActionSheetService.show(
      {
        titleText: typeof title === 'string' ? shortName(title) : title,
        buttons: offered.map(({ text, icon, isNegative, reason }) => ({
          text,
          icon,
          reason,
          className: isNegative ? 'text-negative-color' : undefined,
        })),
        buttonClicked(index) {
          resolve(offered[index]!.run())
          return true
        },
        cancelText: t('common.asbutton.cancel'),
        cancel: () => resolve(undefined),
      },
      clickEvent,
    ),
  )
}
