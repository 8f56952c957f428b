import { http, type RequestOptions } from './http'

/** The calls of `http` for whoever needs nothing but what the server has answered. */
export const get = async <T>(url: string, options?: RequestOptions) => (await http.get<T>(url, options)).data
export const put = async <T>(url: string, data?: unknown, options?: RequestOptions) =>
  (await http.put<T>(url, data, options)).data
export const post = async <T>(url: string, data?: unknown, options?: RequestOptions) =>
  (await http.post<T>(url, data, options)).data
