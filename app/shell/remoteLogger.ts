import * as errorReporter from './errorReporter'

interface FailedRequest {
  config?: { headers?: Record<string, unknown>; data?: unknown }
  headers?: Record<string, unknown>
}

const TOKEN = /^x-auth-token$/i

/** Makes the sign-in token of a request or an answer unreadable, in the record itself. */
export function removeToken(headers: Record<string, unknown> | undefined, replacement: string, always = false) {
  if (!headers) return
  const names = Object.keys(headers).filter((name) => TOKEN.test(name))
  if (always && !names.length) names.push('X-AUTH-TOKEN')
  for (const name of names) headers[name] = replacement
}

/** What a log may hold of a failed request: everything but its body, which can carry passwords and codes. */
function withoutRequestBody(error: unknown) {
  const { config } = error as FailedRequest
  if (config) return { ...(error as object), config: { ...config, data: undefined } }
  return error instanceof Error ? { name: error.name, message: error.message, stack: error.stack } : error
}

function describe(error: unknown) {
  try {
    return JSON.stringify(withoutRequestBody(error), undefined, 2)
  } catch {
    return String(error) // a record that contains itself
  }
}

/** Reports what went wrong. Texts begin with the name of the service, a colon and what failed. */
export const zvRemoteLogger = {
  info: (message: string) => errorReporter.captureMessage(message, 'info'),
  warn: (message: string) => errorReporter.captureMessage(message, 'warning'),
  error(message: string, error?: unknown) {
    if (error === undefined || error === null) return errorReporter.captureMessage(message, 'error')
    const { config, headers } = error as FailedRequest
    if (config?.headers) removeToken(config.headers, '<removed>', true)
    removeToken(headers, '<removed>')
    errorReporter.captureMessage(`${message} - Error: ${describe(error)}`, 'error')
  },
}
