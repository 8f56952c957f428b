import { t } from '@/shell/languages/texts'

/** Says before something goes out how people hear of it. */
export function noticeText({ push, email }: { push: boolean; email: boolean }) {
  if (email) return t(`channel.popup.body.publish_post.${push ? 'with_email_and_push' : 'with_email'}`)
  return t(`channel.popup.body.publish_post.${push ? 'with_push' : 'without_email_and_push'}`)
}
