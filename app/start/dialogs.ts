import type { ChooseElementParameters } from '../common/choose-element/ChooseElement.vue'
import type { CustomTimeRange } from '../common/custom-time-range/ChooseCustomTimeRange.vue'
import type { ImageCropParameters } from '../common/image-crop/ImageCrop.vue'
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
    () => import('../common/custom-time-range/ChooseCustomTimeRange.vue'),
  ),
  showImageCrop: fromBottom<ImageCropParameters, string>(() => import('../common/image-crop/ImageCrop.vue')),
}

type Rows = typeof rows
declare module '../common/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}

export const startDialogs = () => registerDialogs(rows)
