/*
 * Ties each dialog's operation name to the side it comes from, the types of its parameters and
 * result, and a function that imports its component. The table serves twice: its type is merged
 * into the Dialogs interface of ZvModalService, and its value goes to registerDialogs when
 * startDialogs is called. The components are imported inside functions, so their code isn't loaded
 * with this table but when such a function runs. The parameter types come in through type imports,
 * which leave nothing behind at run time; an ordinary import of a component here would load it
 * with the table.
 */
import type { ChooseElementParameters } from '@/ui/choose-element/ChooseElement.vue'
import type { EventAddDateParameters, EventAddDateResult } from '@/ui/date-choice/EventAddDateController'
import type { StatisticUserDialogParameters } from '@/user/statistic/StatisticUserDialogController'
import type { CustomTimeRange } from '@/ui/date-choice/ChooseCustomTimeRange.vue'
import type { ImageCropParameters } from '@/ui/image-crop/ImageCrop.vue'
import type { DocumentUploadDetailsParameters } from '@/document/upload/DocumentUploadDetailsController'
import type { DocumentDetailsResult } from '@/document/upload/askDetails'
import type { BrowserUploadParameters } from '@/document/upload/BrowserUpload.vue'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import type { LegalTextParameters } from '@/account/legal/LegalTextDialog.vue'
import type { ForgotpasswordParameters } from '@/account/password/ForgotpasswordStartController'
import type { ForgotpasswordFinishParameters } from '@/account/password/ForgotpasswordFinish.vue'
import type { RegisterFinishPasswordParameters } from '@/account/register/RegisterFinishPassword.vue'
import type { RegisterFinishProfileParameters } from '@/account/register/RegisterFinishProfileController'
import type { RegisterParameters } from '@/account/register/RegisterstartController'
import type { RequestCodeParameters } from '@/account/register/RequestCode.vue'
import { fromBottom, fromRight, registerDialogs } from '@/ui/modal/ZvModalService'
import type { MultiSelectOption, MultiSelectParameters } from '@/ui/multiselect/MultiSelectOption'

/** All dialogs, by the operation that opens them. */
const rows = {
  showMultiSelect: fromRight<MultiSelectParameters, MultiSelectOption[]>(
    () => import('@/ui/multiselect/MultiSelect.vue'),
  ),
  showChooseElement: fromBottom<ChooseElementParameters, unknown>(
    () => import('@/ui/choose-element/ChooseElement.vue'),
  ),
  showChooseCustomTimeRange: fromRight<Partial<CustomTimeRange>, CustomTimeRange>(
    () => import('@/ui/date-choice/ChooseCustomTimeRange.vue'),
  ),
  showEventAddDate: fromRight<EventAddDateParameters, EventAddDateResult>(
    () => import('@/ui/date-choice/EventAddDate.vue'),
  ),
  showUsers: fromBottom<StatisticUserDialogParameters>(() => import('@/user/statistic/StatisticUserDialog.vue')),
  showBrowserUploadDialog: fromRight<BrowserUploadParameters, DocumentForUploadResult[]>(
    () => import('@/document/upload/BrowserUpload.vue'),
    { narrow: 'byDefault' },
  ),
  showDocumentUploadDetails: fromBottom<DocumentUploadDetailsParameters, DocumentDetailsResult>(
    () => import('@/document/upload/DocumentUploadDetails.vue'),
    { narrow: 'byDefault' },
  ),
  showImageCrop: fromBottom<ImageCropParameters, string>(() => import('@/ui/image-crop/ImageCrop.vue')),

  showImportantMessageDialog: fromRight<object, File>(() => import('@/chat/important-message/ImportantMessage.vue'), {
    narrow: 'byDefault',
  }),
  showSwitchDialog: fromBottom(() => import('@/account/switch/SwitchDialog.vue'), { narrow: 'always' }),
  showSignin: fromBottom<object, 'cancel'>(() => import('@/account/signin/Signin.vue'), {
    narrow: 'always',
    dontCloseOnAutomaticSignOut: true,
  }),
  showRequestCode: fromBottom<RequestCodeParameters, 'cancel'>(() => import('@/account/register/RequestCode.vue'), {
    narrow: 'always',
  }),
  showRegister: fromBottom<RegisterParameters, 'cancel'>(() => import('@/account/register/RegisterStart.vue'), {
    narrow: 'always',
  }),
  showRegisterFinishProfile: fromBottom<RegisterFinishProfileParameters>(
    () => import('@/account/register/RegisterFinishProfile.vue'),
  ),
  showRegisterFinishPassword: fromBottom<RegisterFinishPasswordParameters>(
    () => import('@/account/register/RegisterFinishPassword.vue'),
    { narrow: 'always' },
  ),
  showForgotpassword: fromBottom<ForgotpasswordParameters, 'cancel'>(
    () => import('@/account/password/ForgotpasswordStart.vue'),
    { narrow: 'always' },
  ),
  showForgotpasswordFinish: fromBottom<ForgotpasswordFinishParameters>(
    () => import('@/account/password/ForgotpasswordFinish.vue'),
    { narrow: 'always' },
  ),
  showWalkthrough: fromRight(() => import('@/account/walkthrough/Walkthrough.vue')),
  showLegalText: fromRight<LegalTextParameters>(() => import('@/account/legal/LegalTextDialog.vue')),
  showMySpace: fromBottom(() => import('@/account/settings/MySpace.vue'), { narrow: 'always' }),
  showMySettings: fromBottom<object, 'settings_not_loaded'>(() => import('@/account/settings/MySettings.vue'), {
    narrow: 'always',
  }),
}

/**
 * Derived from the table, so a new, renamed or removed row changes the typed operations by itself.
 * For example, the row showImageCrop carries ImageCropParameters and string into the type without
 * a second declaration.
 */
type Rows = typeof rows
/**
 * Adds to the interface that the modal service declares, instead of making a new one. The path
 * must lead to that same module, and Dialogs must keep its name there, or the rows would no longer
 * merge into it.
 */
declare module '@/ui/modal/ZvModalService' {
  // The body stays empty because everything comes from Rows. An interface can extend a type alias
  // only while its members are known to the compiler, so the table must keep fixed keys.
  interface Dialogs extends Rows {}
}

/**
 * Importing this module registers nothing; the call does. The compiler can't tell whether it has
 * happened, since the merged types offer the operations either way, so it has to come before the
 * first dialog is opened.
 */
export const startDialogs = () => registerDialogs(rows)
