import {
  ModalPresenterService,
  type LoadDialog,
  type ModalOptions,
  type ModalParameters,
} from './ModalPresenterService'

/** Opens one dialog; resolves with its result, or with null when it was left without one. */
export type ShowDialog<Parameters, Result = void> = (
  ...given: object extends Parameters
    ? [parameters?: Parameters & ModalParameters]
    : [parameters: Parameters & ModalParameters]
) => Promise<Result | null>

interface RowOptions extends Pick<ModalOptions, 'dontCloseOnAutomaticSignOut'> {
  /** Shown small on tablets and desktops: whatever the caller says, or unless the caller says no. */
  narrow?: 'always' | 'byDefault'
}

const row =
  (side: 'showFromBottom' | 'showFromRight' | 'showSheet') =>
  <Parameters, Result = void>(
    load: LoadDialog,
    { narrow, ...options }: RowOptions = {},
  ): ShowDialog<Parameters, Result> =>
  (parameters = {} as Parameters & ModalParameters) => {
    const isNarrow = narrow === 'always' || (parameters.zvIsNarrowInsetModal ?? Boolean(narrow))
    return ModalPresenterService[side]<Result>(load, parameters, { ...options, narrow: isNarrow })
  }

export const fromBottom = row('showFromBottom')
export const fromRight = row('showFromRight')
/** For a small question or choice: phones show the page above it. */
export const asSheet = row('showSheet')

/** The operations of all dialogs; `app/start/subjects.ts` names the folders that have some. */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface Dialogs {}

/**
 * Every dialog of the app: `await ZvModalService.showSignin({ … })`. Each folder has a `dialogs.ts`, and the app's start
 * brings them together, so that a dialog can be opened from everywhere:
 *
 *     export const dialogs = { showSignin: fromBottom<SigninParameters, boolean>(() => import('./signin/SignIn.vue')) }
 */
export const ZvModalService = {} as Dialogs

export const registerDialogs = (rows: object) => void Object.assign(ZvModalService, rows)
