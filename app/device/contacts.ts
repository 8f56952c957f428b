import { Config } from '@/shell/config'

interface DeviceContact {
  familyName: string
  note: string
  workEmail?: string
  workPhone?: string
  webAddress: string
}

interface ContactsPlugin {
  requestPermissions(): Promise<{ contacts: string }>
  createContact(options: { contact: object }): Promise<unknown>
}

let plugin: ContactsPlugin | undefined

/** Adds an entry to the device's address book; rejects with the code "PERMISSION_DENIED" when the app may not. */
async function save({ familyName, note, workEmail, workPhone, webAddress }: DeviceContact) {
  if (Config.IsBuildTargetBrowser) throw new Error('A browser has no address book')
  const { registerPlugin } = await import('@capacitor/core')
  plugin ??= registerPlugin<ContactsPlugin>('Contacts')
  const { contacts: permission } = await plugin.requestPermissions()
  // iOS says "limited" when the user shares single contacts only; new ones can be added all the same.
  if (permission !== 'granted' && permission !== 'limited') {
    throw Object.assign(new Error('No access to the address book'), { code: 'PERMISSION_DENIED' })
  }
  const work = { type: 'work', isPrimary: true }
  await plugin.createContact({
    contact: {
      name: { family: familyName },
      note,
      emails: workEmail ? [{ ...work, address: workEmail }] : [],
      phones: workPhone ? [{ ...work, number: workPhone }] : [],
      urls: [webAddress],
    },
  })
}

export const contacts = { save }
