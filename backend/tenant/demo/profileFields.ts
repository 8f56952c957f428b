import type { Multilingual } from '@/shell/records'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'

type FieldSeed = Partial<UserProfileCustomField> & Pick<UserProfileCustomField, 'customFieldId' | 'names'>

export const profileField = (seed: FieldSeed): UserProfileCustomField => ({
  position: seed.customFieldId,
  type: 'text',
  enabled: true,
  mandatory: false,
  unique: false,
  refId: false,
  multiFactorAuth: false,
  readProtection: [],
  writeProtection: [],
  ...seed,
})

const option = (id: string, position: number, names: Multilingual, more: Partial<MultiSelectAttribute> = {}) => ({
  multiSelectAttributeId: id,
  names,
  position,
  readProtection: [],
  writeProtection: [],
  executeFunctionSetRoleSuperior: false,
  executeFunctionEnableFlagCanBeFoundByAllUsers: false,
  ...more,
})

export const profileFields = (): UserProfileCustomField[] => [
  profileField({
    customFieldId: 1,
    names: { de: 'Personalnummer', en: 'Personnel number' },
    unique: true,
    refId: true,
    writeProtection: ['ADMIN'],
  }),
  profileField({
    customFieldId: 2,
    names: { de: 'Standort', en: 'Site' },
    type: 'multi-select',
    mandatory: true,
    multiSelectAttributes: [
      option('2', 1, { de: 'Berlin', en: 'Berlin' }),
      option('12', 2, { de: 'Hamburg', en: 'Hamburg' }),
      option('21', 3, { de: 'Wien', en: 'Vienna' }),
    ],
  }),
  profileField({
    customFieldId: 3,
    names: { de: 'Funktion', en: 'Function' },
    type: 'multi-select',
    multiSelectAttributes: [
      option('30', 1, { de: 'Mitarbeit', en: 'Staff' }),
      option(
        '31',
        2,
        { de: 'Teamleitung', en: 'Team lead' },
        { executeFunctionSetRoleSuperior: true, writeProtection: ['ADMIN'] },
      ),
      option(
        '32',
        3,
        { de: 'Ansprechperson', en: 'Contact person' },
        {
          executeFunctionEnableFlagCanBeFoundByAllUsers: true,
          imageUrls: { en: '/service/image/v1/app/picture/contact?X-TENANT-KEY=tellimora' },
        },
      ),
    ],
  }),
  profileField({ customFieldId: 4, names: { de: 'Telefon im Büro', en: 'Office phone' }, type: 'tel' }),
  profileField({
    customFieldId: 5,
    names: { de: 'Private E-Mail', en: 'Private email' },
    type: 'email',
    readProtection: ['SUPERIOR'],
  }),
  profileField({ customFieldId: 6, names: { de: 'Webseite', en: 'Web page' }, type: 'url' }),
  profileField({ customFieldId: 7, names: { de: 'Adresse', en: 'Address' }, type: 'longitude-latitude' }),
  profileField({
    customFieldId: 8,
    names: { de: 'Arbeitsplatz', en: 'Desk' },
    visibility: { '2': ['12'] },
  }),
  profileField({
    customFieldId: 9,
    names: { de: 'Kostenstelle', en: 'Cost center' },
    writeProtection: ['ADMIN'],
  }),
]
