/*
 * Ties each dialog's component to the way it appears and to the types of what it takes and gives
 * back. The components' types are imported with `import type`, which leaves nothing at run time,
 * so these lines load none of them. A caller such as the description service passes the parameters
 * to one of these functions and hands what it gets to `openDialog`.
 */
import type { ChooseElementParameters } from './choose-element/ChooseElement.vue'
import type { ColorSchemeParameters } from './color-scheme/ColorSchemeChooser.vue'
import type { EventAddDateParameters, EventAddDateResult } from './date-choice/EventAddDateController'
import type { CustomTimeRange } from './date-choice/ChooseCustomTimeRange.vue'
import type { EventDescriptionParameters } from './description/EventDescription.vue'
import type { AddLocationParameters } from './place/AddLocation.vue'
import type { ImageCropParameters } from './image-crop/ImageCrop.vue'
import type { MultiSelectOption, MultiSelectParameters } from './multiselect/MultiSelectOption'
import { asSheet, fromBottom, fromRight } from './modal/ZvModalService'

/**
 * Each `import()` stands inside a function: written bare, it would start loading its component as
 * soon as this module runs. `showEventDescription` names no result type, as its text reaches the
 * caller through the `write` parameter.
 */
export const dialogs = {
  showMultiSelect: asSheet<MultiSelectParameters, MultiSelectOption[]>(() => import('./multiselect/MultiSelect.vue')),
  showChooseElement: asSheet<ChooseElementParameters, unknown>(() => import('./choose-element/ChooseElement.vue')),
  showChooseCustomTimeRange: asSheet<Partial<CustomTimeRange>, CustomTimeRange>(
    () => import('./date-choice/ChooseCustomTimeRange.vue'),
  ),
  showEventAddDate: asSheet<EventAddDateParameters, EventAddDateResult>(() => import('./date-choice/EventAddDate.vue')),
  showColorSchemeChooser: asSheet<ColorSchemeParameters, string>(
    () => import('./color-scheme/ColorSchemeChooser.vue'),
    { narrow: 'always' },
  ),
  showAddLocation: fromBottom<AddLocationParameters, string>(() => import('./place/AddLocation.vue')),
  showEventDescription: fromRight<EventDescriptionParameters>(() => import('./description/EventDescription.vue')),
  showImageCrop: fromBottom<ImageCropParameters, string>(() => import('./image-crop/ImageCrop.vue')),
}
