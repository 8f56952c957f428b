import { Config } from '@/shell/config'
import { pluginsOf } from './plugin'

interface DeviceContact {
  familyName: string
  note: string
  workEmail?: string
  workPhone?: string
  webAddress: string
}

/** Adds an entry to the device's address book; rejects with the code "PERMISSION_DENIED" when the app may not. */
const save = ({ familyName, note, workEmail, workPhone, webAddress }: DeviceContact) =>
  pluginsOf(() => import('@capacitor-community/contacts'))(async ({ Contacts, EmailType, PhoneType }) => {
    const { contacts: permission } = await Contacts.requestPermissions()
    // iOS says "limited" when the user shares single contacts only; new ones can be added all the same.
    if (permission !== 'granted' && permission !== 'limited') {
      throw Object.assign(new Error('No access to the address book'), { code: 'PERMISSION_DENIED' })
    }
    await Contacts.createContact({
      contact: {
        name: { family: familyName },
        // Apple keeps notes from apps without a special permission: the whole entry would fail.
        note: Config.OS.isIOS ? undefined : note,
        emails: workEmail ? [{ type: EmailType.Work, isPrimary: true, address: workEmail }] : [],
        phones: workPhone ? [{ type: PhoneType.Work, isPrimary: true, number: workPhone }] : [],
        urls: [webAddress],
      },
    })
  })

export const contacts = { save }
