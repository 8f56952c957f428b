/*
 * Lets administrators edit the legal notice, the terms and their own part of the privacy text.
 * Each entry of the list brings its own way to load and save, and one function does the rest: it
 * loads, opens the editor, and on saving loads again to merge the edits with what the server has
 * by then. The texts travel as records by language.
 */
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Iso } from '@/shell/records'
import { isReplacing } from '@/tenant/mergeChanges'
import { TenantDataService, type LegalTextByLanguage } from '@/tenant/TenantDataService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'

interface LegalText {
  /** The name of the text in the settings. */
  name: KeyUnder<'appconfiguration.label'> & KeyUnder<'appconfiguration.helptext'>
  /** The state on which everybody reads it. */
  page: string
  load(): Promise<LegalTextByLanguage | undefined>
  /**
   * The second record holds, by language, the dates of the versions that the merge was based on.
   */
  save(texts: Record<string, string>, seen: Record<string, Iso>): Promise<unknown>
}

export const legalTexts: LegalText[] = [
  {
    name: 'legalNotice',
    page: 'show_legal_notice',
    load: TenantDataService.getLegalNotice,
    save: TenantDataService.updateLegalNotice,
  },
  {
    name: 'term',
    page: 'show_legal_terms',
    load: TenantDataService.getLegalTerm,
    save: TenantDataService.updateLegalTerm,
  },
  {
    // The built-in text is nobody's to edit.
    name: 'privacy',
    page: 'show_legal_privacy',
    load: async () => (await TenantDataService.getLegalPrivacy()).extraPrivacy,
    save: TenantDataService.updateLegalPrivacy,
  },
]

/**
 * Takes one field out of each language: { de: { value: 'A', lastModified } } becomes { de: 'A' }.
 * Without any texts the result is an empty record.
 */
const each = (name: 'value' | 'lastModified', texts: LegalTextByLanguage = {}) =>
  Object.fromEntries(Object.entries(texts).map(([language, text]) => [language, text[name]]))

/** Opens the text as the server has it now; it is saved before the editor closes. */
export async function editLegalText({ name, load, save }: LegalText) {
  let stored: LegalTextByLanguage | undefined
  try {
    stored = await withSpinner(load)
  } catch (error) {
    // Ends here without an editor: an empty one would look as if there were no text yet.
    return reportFailure(error, 'AppConfigurationLegalController: Error loading a legal text', { tell: true })
  }
  // The state at opening, against which the edits are compared when saving.
  const before = each('value', stored)
  /** Saves the text. All languages travel together: what others have written meanwhile goes along as it is now. */
  async function saveChanges(edited: Record<string, string>) {
    const progress = t('common.notification.save_progress')
    let newest: LegalTextByLanguage | undefined
    const isSaved = await saveMerged({
      before,
      edited,
      // Keeps the whole answer besides the values, because sending needs its dates. Loading
      // therefore has to come before sending.
      load: async () => each('value', (newest = await withSpinner(load, progress))),
      isReplacing,
      // Gives true whatever the server answers, so that an empty answer is not mistaken for a save
      // that was called off.
      send: (texts) => withSpinner(() => save(texts, each('lastModified', newest)), progress).then(() => true),
    })
    return Boolean(isSaved)
  }
  const dialog = ZvModalService.showEditRichText({
    title: t(`appconfiguration.label.${name}`),
    oldContentLanguages: stored && Object.keys(stored).length ? before : { [ZvLanguageService.getLanguage()]: '' },
    lastModifiedDates: each('lastModified', stored),
    doneButtonTranslationKey: 'common.button.save',
    name,
    save: saveChanges,
  })
  if (await openDialog(dialog)) NotificationFactory.success()
}
