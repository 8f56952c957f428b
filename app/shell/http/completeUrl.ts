import { isBackendUrl } from '../config'
import { appHeaders } from './appHeaders'
import { UserService } from '../session/UserService'

/**
 * The address in the form that audio and video elements can load. They send no headers, so addresses of our back end
 * carry the values as query parameters. All others, foreign hosts above all, stay as they are.
 */
export function completeUrl(address: string) {
  if (!isBackendUrl(address)) return address
  const token = UserService.getToken()
  const values = new URLSearchParams({ ...appHeaders(), ...(token && { 'X-AUTH-TOKEN': token }) })
  return `${address}${address.includes('?') ? '&' : '?'}${values}`
}
