import type { ChooseElementParameters } from './choose-element/ChooseElement.vue'
import type { ColorSchemeParameters } from './color-scheme/ColorSchemeChooser.vue'
import type { EventAddDateParameters, EventAddDateResult } from './date-choice/EventAddDateController'
import type { CustomTimeRange } from './date-choice/ChooseCustomTimeRange.vue'
import type { EventDescriptionParameters } from './description/EventDescription.vue'
import type { AddLocationParameters } from './place/AddLocation.vue'
import type { ImageCropParameters } from './image-crop/ImageCrop.vue'
import type { MultiSelectOption, MultiSelectParameters } from './multiselect/MultiSelectOption'
import { fromBottom, fromRight } from './modal/ZvModalService'

export const dialogs = {
  showMultiSelect: fromRight<MultiSelectParameters, MultiSelectOption[]>(() => import('./multiselect/MultiSelect.vue')),
  showChooseElement: fromBottom<ChooseElementParameters, unknown>(() => import('./choose-element/ChooseElement.vue')),
  showChooseCustomTimeRange: fromRight<Partial<CustomTimeRange>, CustomTimeRange>(
    () => import('./date-choice/ChooseCustomTimeRange.vue'),
  ),
  showEventAddDate: fromRight<EventAddDateParameters, EventAddDateResult>(
    () => import('./date-choice/EventAddDate.vue'),
  ),
  showColorSchemeChooser: fromBottom<ColorSchemeParameters, string>(
    () => import('./color-scheme/ColorSchemeChooser.vue'),
    { narrow: 'always' },
  ),
  showAddLocation: fromBottom<AddLocationParameters, string>(() => import('./place/AddLocation.vue')),
  showEventDescription: fromRight<EventDescriptionParameters>(() => import('./description/EventDescription.vue')),
  showImageCrop: fromBottom<ImageCropParameters, string>(() => import('./image-crop/ImageCrop.vue')),
}
