import type { Id } from '@/shell/records'
import { plainSigns } from '@/ui/utilities/plainSigns'
import type { CustomValues } from '@/user/data/User'

/** Letters that look like Latin ones: people copy a code from paper with the keyboard that they have. */
const ALIKE = { cyrillicAndGreek: 'АВСЕНІЈКМОРТУХΑΒΕΖΗΙΚΜΝΟΡΤΥΧ', latin: 'ABCEHIJKMOPTYXABEZHIKMNOPTYX' }

/**
 * The code of an invitation, a registration or a password reset, six letters and digits. Whether small letters are others than
 * capitals is for the server to say.
 */
export const plainCode = (typed: string) =>
  plainSigns(typed)
    .replace(/[\s\p{Cf}]/gu, '')
    .replace(
      /[\u0370-\u04FF]/g,
      (letter) => ALIKE.latin[ALIKE.cyrillicAndGreek.indexOf(letter.toUpperCase())] ?? letter,
    )

export interface RegistrationRequest {
  username?: string
  /** In E.164 form. */
  mobilePhoneNumber?: string
  /** Gives an address to a registration that has none yet. */
  registrationId?: Id
  language: string
}

/** What a person registers with beside the code. */
export interface TwoFactorValue {
  customFieldId: number
  value: string
}

/** Empty when the organisation asks for no second factor. */
export interface TwoFactorAuthDetails {
  twoFactorAuthRequired?: true
  twoFactorAuthCustomFieldId?: number
  twoFactorAuthPlaceholder?: string
}

/** A registration whose code was right; the person completes it. */
export interface RegistrationDetails extends CustomValues {
  id: Id
  username?: string
  emailExists: boolean
  mobilePhoneNumberExists: boolean
  /** Whether the code proves that they are the person's own. Servers that don't tell only name those. */
  emailConfirmed?: boolean | null
  mobilePhoneNumberConfirmed?: boolean | null
  /** Invited by somebody who may bring in people with any address. */
  takesAnyAddress?: boolean | null
  firstname?: string
  lastname?: string
  alias?: string
}

export interface InviteeEntry extends CustomValues {
  cmId?: string
  username?: string
  email?: string
  mobilePhoneNumber?: string
  firstname?: string
  lastname: string
  alias: string
  notSearchable: boolean
  superior?: boolean
  language: string
}
