/*
 * Builds the list of fields to which the columns of an import file can be assigned. A fixed table
 * supplies what every tenant has, and the tenant's profile fields are turned into the same shape
 * and follow it. Descriptions and the titles of profile fields depend on the language, so the list
 * is built anew on each call and has to be fetched again after a change of language. Search titles
 * are kept in the reduced form that plainTitle gives, so a column's title must go through it
 * before the two are compared.
 */
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { nameOf } from '@/user/custom-fields/customFields'
import type { UserImportPossibleField } from './importTable'

/**
 * The label is only a key: it becomes a description when the list is built, so this constant holds
 * no text of one language.
 */
type Field = Omit<UserImportPossibleField, 'description'> & { label: KeyUnder<'users.label.possible-fields'> }

/**
 * Splits at a comma with exactly one space. A list that is joined from several strings needs ", "
 * at the end of each piece, or two titles melt into one that no column has.
 */
const titles = (list: string) => list.split(', ')
const emailTitles = titles(
  'email, emailaddress, emailadresse, loginemail, mail, mailadresse, userprincipalname, benutzerprinzipalname',
)
/** "Schüler-Nr." and "Schülernummer" are one, and so are "Staff No." and "Staff number", "Pers.-Nr." and "Personalnummer". */
const alike = (title: string) => [
  title,
  title.replace(/nummer$/, 'nr').replace(/number$/, 'no'),
  title.replace(/\Bnr$/, 'nummer').replace(/\Bno$/, 'number'),
  ...(/^pers(onal)?(nummer|nr)$/.test(title) ? titles('personalnummer, personalnr, persnummer, persnr') : []),
]
/** "Telefon-Nr." and "Phone No." are none: their landlines would take the place of the numbers with which people sign in. */
const phoneTitles = titles(
  'phone, phonenumber, mobile, mobileno, mobilenumber, mobilephone, mobilephoneno, mobilephonenumber, loginphonenumber, telefon, ' +
    'telefonnummer, logintelefonnummer, handy, handynr, handynummer, mobil, mobilnr, mobilnummer, mobiltelefon, natel, natelnr, ' +
    'telefonmobil, telmobil',
)

/**
 * Each value has to be unique, also among the ids of profile fields, because the preview merges
 * columns by it. The empty value of the first entry is what keeps a column out of the preview.
 */
const fields: Field[] = [
  { value: '', type: 'NO_MAPPING', label: 'do_not_import', searchValues: [] },
  {
    value: 'id',
    type: 'ID',
    label: 'unique_id',
    searchValues: ['id', 'identifier'],
    emptyCells: 'warning',
  },
  { value: 'action', type: 'ACTION', label: 'action', searchValues: ['action', 'aktion'] },
  {
    value: 'language',
    type: 'LANGUAGE',
    label: 'language',
    searchValues: ['language', 'sprache'],
    emptyCells: 'error',
  },
  {
    value: 'login-email-address',
    type: 'LOGIN_EMAIL_ADDRESS',
    label: 'login_email_address',
    searchValues: emailTitles,
    recommended: true,
  },
  {
    value: 'login-phone-number',
    type: 'LOGIN_MOBILE_PHONE_NUMBER',
    label: 'login_phone_number',
    searchValues: phoneTitles,
  },
  {
    value: 'firstname',
    type: 'FIRSTNAME',
    label: 'firstname',
    searchValues: ['firstname', 'forename', 'givenname', 'vorname'],
    recommended: true,
  },
  {
    value: 'lastname',
    type: 'LASTNAME',
    label: 'lastname',
    searchValues: ['lastname', 'surname', 'nachname', 'familienname', 'zuname'],
    emptyCells: 'error',
    required: true,
  },
]

/** A title as it is compared: "E-Mail-Adresse" is "email adresse", too. */
export const plainTitle = (title: string) => title.toLowerCase().replace(/[\s._-]+/g, '')

function fromProfileField(field: UserProfileCustomField): UserImportPossibleField {
  const { customFieldId, createdAt, names, refId, type, multiSelectAttributes = [] } = field
  // The name in the language in use, the fallback name and "custom" with the id all count, so a
  // file with titles like "custom3" finds its fields in any language.
  const ownTitles = [
    names[ZvLanguageService.getLanguage()],
    names[ZvLanguageService.getFallbackLanguage()],
    `custom${customFieldId}`,
  ]
  // A name missing in one language becomes an empty title and is filtered out, so that it can't
  // match a column without a title. "Schüler-Nr." is first reduced to "schülernr" and then also
  // yields "schülernummer". The options are sorted in a copy, which leaves the tenant's own list
  // in its order; other types get none, even if options are stored.
  return {
    value: String(customFieldId),
    type: 'CUSTOM_FIELD',
    description: nameOf(names),
    searchValues: ownTitles.flatMap((title) => alike(plainTitle(title ?? ''))).filter(Boolean),
    emptyCells: refId ? 'warning' : undefined,
    recommended: refId,
    createdAt,
    isRefId: refId,
    multiSelectAttributes:
      type === 'multi-select' ? multiSelectAttributes.toSorted((a, b) => a.position - b.position) : undefined,
  }
}

/** Everything that a file can say about people, named in the language in use. */
export const buildPossibleFields = (): UserImportPossibleField[] => [
  ...fields.map(({ label, ...field }) => ({ ...field, description: t(`users.label.possible-fields.${label}`) })),
  ...AppSystemService.getUserProfileCustomFields().map(fromProfileField),
]
