/** Paths of links that open the installed app, and where they lead in it. The native projects know them, too (scripts/phone.mjs). */
export const linkPaths: Record<string, string> = {
  '/c': '/c',
  '/calendar': '/external/calendar',
  '/register': '/external/register',
  '/invitation/smscode': '/external/invitation/smscode',
  '/smscode': '/external/invitation/smscode',
  '/invitation': '/external/invitation',
  '/form': '/external/form',
  '/target': '/external/target',
  '/forgotpassword': '/external/forgotpassword',
}
