import type { Answer } from '@/shell/http/http'

/** What a mock of `http` answers. */
export const answerWith = (data: unknown = {}): Answer => ({
  data,
  status: 200,
  headers: {},
  config: { method: 'GET', url: '', headers: {} },
})
