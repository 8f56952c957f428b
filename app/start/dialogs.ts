import type { ChooseElementParameters } from '../common/choose-element/ChooseElement.vue'
import type { EventAddDateParameters, EventAddDateResult } from '../common/date-choice/EventAddDateController'
import type { StatisticUserDialogParameters } from '../common/statistic-user-dialog/StatisticUserDialogController'
import type { CustomTimeRange } from '../common/date-choice/ChooseCustomTimeRange.vue'
import type { ImageCropParameters } from '../common/image-crop/ImageCrop.vue'
import type { DocumentUploadDetailsParameters } from '../common/upload/DocumentUploadDetailsController'
import type { DocumentDetailsResult } from '../common/upload/askDetails'
import type { BrowserUploadParameters } from '../common/upload/BrowserUpload.vue'
import type { DocumentForUploadResult } from '../common/upload/DocumentForUploadResult'
import type { LegalTextParameters } from '../components/show-content/LegalTextDialog.vue'
import type { ForgotpasswordParameters } from '../components/forgotpassword/ForgotpasswordStartController'
import type { ForgotpasswordFinishParameters } from '../components/forgotpassword/ForgotpasswordFinish.vue'
import type { RegisterFinishPasswordParameters } from '../components/register/RegisterFinishPassword.vue'
import type { RegisterFinishProfileParameters } from '../components/register/RegisterFinishProfileController'
import type { RegisterParameters } from '../components/register/RegisterstartController'
import type { RequestCodeParameters } from '../components/register/RequestCode.vue'
import { fromBottom, fromRight, registerDialogs } from '../common/modal/ZvModalService'
import type { MultiSelectOption, MultiSelectParameters } from '../common/multiselect/MultiSelectOption'

/** All dialogs, by the operation that opens them. */
const rows = {
  showMultiSelect: fromRight<MultiSelectParameters, MultiSelectOption[]>(
    () => import('../common/multiselect/MultiSelect.vue'),
  ),
  showChooseElement: fromBottom<ChooseElementParameters, unknown>(
    () => import('../common/choose-element/ChooseElement.vue'),
  ),
  showChooseCustomTimeRange: fromRight<Partial<CustomTimeRange>, CustomTimeRange>(
    () => import('../common/date-choice/ChooseCustomTimeRange.vue'),
  ),
  showEventAddDate: fromRight<EventAddDateParameters, EventAddDateResult>(
    () => import('../common/date-choice/EventAddDate.vue'),
  ),
  showUsers: fromBottom<StatisticUserDialogParameters>(
    () => import('../common/statistic-user-dialog/StatisticUserDialog.vue'),
  ),
  showBrowserUploadDialog: fromRight<BrowserUploadParameters, DocumentForUploadResult[]>(
    () => import('../common/upload/BrowserUpload.vue'),
    { narrow: 'byDefault' },
  ),
  showDocumentUploadDetails: fromBottom<DocumentUploadDetailsParameters, DocumentDetailsResult>(
    () => import('../common/upload/DocumentUploadDetails.vue'),
    { narrow: 'byDefault' },
  ),
  showImageCrop: fromBottom<ImageCropParameters, string>(() => import('../common/image-crop/ImageCrop.vue')),

  showImportantMessageDialog: fromRight<object, File>(
    () => import('../components/group/messages/important-message/ImportantMessage.vue'),
    { narrow: 'byDefault' },
  ),
  showSwitchDialog: fromBottom(() => import('../components/switch/SwitchDialog.vue'), { narrow: 'always' }),
  showSignin: fromBottom<object, 'cancel'>(() => import('../components/signin/Signin.vue'), {
    narrow: 'always',
    dontCloseOnAutomaticSignOut: true,
  }),
  showRequestCode: fromBottom<RequestCodeParameters, 'cancel'>(() => import('../components/register/RequestCode.vue'), {
    narrow: 'always',
  }),
  showRegister: fromBottom<RegisterParameters, 'cancel'>(() => import('../components/register/RegisterStart.vue'), {
    narrow: 'always',
  }),
  showRegisterFinishProfile: fromBottom<RegisterFinishProfileParameters>(
    () => import('../components/register/RegisterFinishProfile.vue'),
  ),
  showRegisterFinishPassword: fromBottom<RegisterFinishPasswordParameters>(
    () => import('../components/register/RegisterFinishPassword.vue'),
    { narrow: 'always' },
  ),
  showForgotpassword: fromBottom<ForgotpasswordParameters, 'cancel'>(
    () => import('../components/forgotpassword/ForgotpasswordStart.vue'),
    { narrow: 'always' },
  ),
  showForgotpasswordFinish: fromBottom<ForgotpasswordFinishParameters>(
    () => import('../components/forgotpassword/ForgotpasswordFinish.vue'),
    { narrow: 'always' },
  ),
  showWalkthrough: fromRight(() => import('../components/walkthrough/Walkthrough.vue')),
  showLegalText: fromRight<LegalTextParameters>(() => import('../components/show-content/LegalTextDialog.vue')),
  showMySpace: fromBottom(() => import('../components/mysettings/MySpace.vue'), { narrow: 'always' }),
  showMySettings: fromBottom<object, 'settings_not_loaded'>(() => import('../components/mysettings/MySettings.vue'), {
    narrow: 'always',
  }),
}

type Rows = typeof rows
declare module '../common/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}

export const startDialogs = () => registerDialogs(rows)
