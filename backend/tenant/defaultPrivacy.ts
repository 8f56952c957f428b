/*
 * Puts the built-in privacy text, in German and English, among an organisation's legal texts. The
 * list of subjects names startDefaultPrivacy as the `start` of the tenant entry, so the text is
 * set anew for organisations that exist already, not just for new ones. Both languages make the
 * same five points about what is stored under a person's name, and a change to one has to go into
 * the other.
 */
import type { Tenant } from '../frame/tenant'
import { legalText, legalTextsOf } from './tenantService'

/** Names what is kept about people besides what they write: whoever keeps more of it has to say so here. */
const defaultPrivacy = {
  de: `<h2>Datenschutz</h2><p>Diese App speichert Ihr Profil und was Sie schreiben. Beides sehen nur Personen Ihrer Organisation, die dazu berechtigt sind. Was im öffentlichen Bereich steht, sehen alle, aber ohne Ihren Namen.</p>
<p>Unter Ihrem Namen speichert sie außerdem:</p>
<ul>
<li>welche Beiträge und Dokumente Sie geöffnet und wann Sie Kampagnen und Umfragen geöffnet und beantwortet haben: Das sehen auch alle, die sie verfasst oder gesendet haben oder verwalten</li>
<li>was Sie anonym beantwortet oder gesendet haben, damit Sie es wiederfinden: Die App zeigt niemandem sonst, dass es von Ihnen ist</li>
<li>an welchen Tagen Sie die App nutzen: Die Statistik zeigt davon nur Summen</li>
<li>Ihre Zeitzone, damit Termine und Erinnerungen stimmen</li>
<li>die Adresse, unter der Ihr Telefon Push-Nachrichten bekommt</li>
</ul>
<p>Ein Cookie merkt sich ein Jahr lang, wer sich zuletzt in diesem Browser angemeldet hat. So kann niemand, der Passwörter rät, diese Person aussperren.</p>
<p>Sie können Ihre Daten jederzeit ändern und Ihr Konto löschen lassen.</p>`,
  en: `<h2>Privacy</h2><p>This app stores your profile and what you write. Only people of your organization who have the right to will see either. What stands in the public area is seen by everybody, but without your name.</p>
<p>Under your name it also stores:</p>
<ul>
<li>which posts and documents you have opened, and when you have opened and answered campaigns and surveys: whoever has written or sent them or manages them sees this, too</li>
<li>what you have answered or sent anonymously, so that you find it again: the app shows nobody else that it is yours</li>
<li>on which days you use the app: the statistics only show totals</li>
<li>your time zone, so that dates and reminders are right</li>
<li>the address at which your phone gets push messages</li>
</ul>
<p>For a year, a cookie remembers who was the last to sign in with this browser. This way nobody who guesses passwords can lock this person out.</p>
<p>You can change your data and have your account deleted at any time.</p>`,
}

/** Every organisation has the text of this version, whatever it was told before. */
export function startDefaultPrivacy(tenant: Tenant) {
  // The next line writes into this object, so legalTextsOf has to hand out the one that the tenant
  // keeps: an assignment to a copy would be lost.
  const texts = legalTextsOf(tenant)
  // The text held so far goes in as the second argument, so that legalText can take it into
  // account when it builds the new one. It is read before the assignment replaces it.
  texts.defaultPrivacy = legalText(defaultPrivacy, texts.defaultPrivacy)
}
