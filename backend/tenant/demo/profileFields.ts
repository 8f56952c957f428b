/*
 * Builds the custom profile fields of the demo organisation. profileField and option fill in the
 * defaults, and profileFields puts the whole list together from them. Hafenwerk's single field is
 * made with profileField, too.
 */
import type { Id, Multilingual } from '@/shell/records'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'
import { both } from '../../frame/people'

/**
 * `more` is spread last, so it wins over each default: profileField(4, …, { type: 'tel' }) has
 * position 4 and type `tel`, and stays enabled and optional.
 */
export const profileField = (
  customFieldId: number,
  names: Multilingual,
  more: Partial<UserProfileCustomField>,
): UserProfileCustomField => ({
  customFieldId,
  names,
  position: customFieldId,
  type: 'text',
  enabled: true,
  mandatory: false,
  unique: false,
  refId: false,
  multiFactorAuth: false,
  readProtection: [],
  writeProtection: [],
  ...more,
})

/**
 * The id and the position are independent: Hamburg has the id '12' but stands second. Profile
 * values and visibility rules go by the id, so renumbering positions changes nothing there.
 */
const option = (id: Id, position: number, names: Multilingual, more: Partial<MultiSelectAttribute> = {}) => ({
  multiSelectAttributeId: id,
  names,
  position,
  readProtection: [],
  writeProtection: [],
  executeFunctionSetRoleSuperior: false,
  executeFunctionEnableFlagCanBeFoundByAllUsers: false,
  ...more,
})

/**
 * A function rather than a constant, so that a caller gets its own objects, which later edits
 * change in place. The visibility of field 8 names option '12' of field 2, Hamburg: these numbers
 * have to change together. Fields 1 to 9 are taken, which leaves one of the ten numbers that
 * createField can give.
 */
export const profileFields = (): UserProfileCustomField[] => [
  profileField(1, both('Personalnummer', 'Personnel number'), {
    unique: true,
    refId: true,
    writeProtection: ['ADMIN'],
  }),
  profileField(2, both('Standort', 'Site'), {
    type: 'multi-select',
    mandatory: true,
    multiSelectAttributes: [
      option('2', 1, both('Berlin', 'Berlin')),
      option('12', 2, both('Hamburg', 'Hamburg')),
      option('21', 3, both('Wien', 'Vienna')),
    ],
  }),
  profileField(3, both('Funktion', 'Function'), {
    type: 'multi-select',
    multiSelectAttributes: [
      option('30', 1, both('Mitarbeit', 'Staff')),
      option('31', 2, both('Teamleitung', 'Team lead'), {
        executeFunctionSetRoleSuperior: true,
        writeProtection: ['ADMIN'],
      }),
      option('32', 3, both('Ansprechperson', 'Contact person'), {
        executeFunctionEnableFlagCanBeFoundByAllUsers: true,
        imageUrls: { en: '/service/image/v1/app/picture/contact?X-TENANT-KEY=tellimora' },
      }),
    ],
  }),
  profileField(4, both('Telefon im Büro', 'Office phone'), { type: 'tel' }),
  profileField(5, both('Private E-Mail', 'Private email'), { type: 'email', readProtection: ['SUPERIOR'] }),
  profileField(6, both('Webseite', 'Web page'), { type: 'url' }),
  profileField(7, both('Adresse', 'Address'), { type: 'longitude-latitude' }),
  profileField(8, both('Arbeitsplatz', 'Desk'), { visibility: { '2': ['12'] } }),
  profileField(9, both('Kostenstelle', 'Cost center'), { writeProtection: ['ADMIN'] }),
]
