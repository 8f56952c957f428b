import { t } from '@/shell/languages/texts'

/**
 * What a cache's state, as "groups_refreshing" or "error_loading", says of a list, in the form that `ListPage`
 * takes. The texts tell of a failure when nothing could be loaded, and when what is there may be old.
 */
export function listState<Text extends string = string>(
  state = '',
  notLoaded = t('common.label.loading_error') as Text,
  notRefreshed = notLoaded,
) {
  const refreshing = state.includes('refreshing')
  const hasFailed = state.includes('error')
  const loading = !hasFailed && !state.endsWith('loaded')
  return {
    loading,
    /** It has been loaded before, so that what is there can be used. */
    refreshing: loading && refreshing,
    error: hasFailed ? (refreshing ? notRefreshed : notLoaded) : undefined,
  }
}
