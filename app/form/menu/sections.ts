/*
 * Makes a menu section for each type of form: a function component that renders `TemplateSection`
 * with that type.
 */
import { h } from 'vue'
import type { FormType } from '../data/Form'
import TemplateSection from './TemplateSection.vue'

const sectionOf = (type: FormType) => () => h(TemplateSection, { type })

export const forms = sectionOf('form')
export const campaigns = sectionOf('campaign')
export const surveys = sectionOf('survey')
