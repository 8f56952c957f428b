import {
  ModalPresenterService,
  type LoadDialog,
  type ModalOptions,
  type ModalParameters,
} from './ModalPresenterService'

/** Opens one dialog; resolves with its result, or with null when it was left without one. */
export type ShowDialog<Parameters, Result = void> = (parameters: Parameters & ModalParameters) => Promise<Result | null>

interface RowOptions extends Pick<ModalOptions, 'dontCloseOnAutomaticSignOut'> {
  /** Shown small on tablets and desktops: whatever the caller says, or unless the caller says no. */
  narrow?: 'always' | 'byDefault'
}

const row =
  (side: 'showFromBottom' | 'showFromRight') =>
  <Parameters, Result = void>(
    load: LoadDialog,
    { narrow, ...options }: RowOptions = {},
  ): ShowDialog<Parameters, Result> =>
  (parameters) => {
    const isNarrow = narrow === 'always' || (parameters.zvIsNarrowInsetModal ?? Boolean(narrow))
    return ModalPresenterService[side]<Result>(load, parameters, { ...options, narrow: isNarrow })
  }

export const fromBottom = row('showFromBottom')
export const fromRight = row('showFromRight')

/** The operations of all dialogs; `app/start/dialogs.ts` names them. */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface Dialogs {}

/**
 * Every dialog of the app: `await ZvModalService.showSignin({ … })`. Dialogs lie in all layers, so the one table that
 * knows them is filled in at the top:
 *
 *     const rows = { showSignin: fromBottom<SigninParameters, boolean>(() => import('./signin/Signin.vue')) }
 *     type Rows = typeof rows
 *     declare module '@/ui/modal/ZvModalService' { interface Dialogs extends Rows {} }
 *     export const startDialogs = () => registerDialogs(rows)
 */
export const ZvModalService = {} as Dialogs

export const registerDialogs = (rows: Dialogs) => void Object.assign(ZvModalService, rows)
