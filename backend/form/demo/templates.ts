/*
 * Describes the sample templates in short seeds and expands them into complete ones. `templates`
 * puts campaigns and surveys before forms and hands each seed to `template`, which chooses
 * defaults by type, creates the items in order and lets the seed's own values win. Ids of
 * questions, options and recipient lists are used again by the sample forms, so they have to
 * change in both places.
 */
import type { FormRecipientList } from '@/form/data/Form'
import type { Id, Multilingual } from '@/shell/records'
import { both, people } from '../../frame/people'
import type { StoredTemplate } from '../forms'
import { question, type Question } from './questions'

/**
 * The id is what a form's receivers refer to as `listId`, as with "t1lead".
 */
const list = (id: Id, title: Multilingual, ...userIds: Id[]): FormRecipientList => ({
  id,
  title,
  restriction: people(...userIds),
})
/**
 * Campaigns and surveys have no recipients to choose; u1 gets to see the answers once they are
 * confirmed.
 */
const overseer = (id: Id) => [list(id, both('Alle Antworten', 'All answers'), 'u1')]

/**
 * Only id, title and questions are required. `config` may be partial, because it is merged with
 * defaults, while other properties replace the default as a whole.
 */
type Seed = Partial<Omit<StoredTemplate, 'config' | 'items'>> & {
  id: Id
  title: Multilingual
  config?: Partial<StoredTemplate['config']>
  questions: Question[]
}

/**
 * The index gives the position, counted from 1 across both lists: t6 is 1, t9 is 4 and t1 is 5.
 * Moving a seed therefore moves its template.
 */
function template({ questions, config, ...seed }: Seed, index: number): StoredTemplate {
  const { type = 'form' } = seed
  // The type decides several defaults. A form can be started without restriction and needs
  // recipients from its seed. Campaigns and surveys can be started by u3 only, allow `multiple`
  // and report to the overseer.
  const isForm = type === 'form'
  const notice = { push: true, email: false, badge: true }
  // The end of a form is announced by push and badge, that of a campaign or survey not at all, as
  // many recipients would each cause a notice.
  const end = { push: isForm, email: false, badge: isForm }
  // The seed is spread last, so that values such as `published: false` or `flowType` override the
  // defaults. `config` was taken out before, since the spread would otherwise replace it whole: t3
  // sets only `activeInPublicArea` and keeps `activeInInternalArea` true.
  return {
    type,
    version: 1,
    position: index + 1,
    published: true,
    description: {},
    languagesDocumentEmbeddedGalleryIds: {},
    config: {
      activeInInternalArea: true,
      activeInPublicArea: false,
      anonymous: false,
      oncePerUser: false,
      multiple: !isForm,
      ...config,
    },
    flowType: 'LEVEL_ONE',
    flowState: 'L1',
    items: questions.map((create, place) => create(place)),
    stateMessages: { L1: {}, L2: {}, CONFIRM: {}, CANCEL: {} },
    anonymous: { INIT: false, L1: false, L2: false },
    notifications: { L1: notice, L2: notice, CONFIRM: end, CANCEL: end },
    selectRestriction: null,
    startRestriction: isForm ? null : people('u3'),
    recipients: isForm ? null : { CONFIRM: overseer(`${seed.id}all`) },
    ...seed,
  }
}

/**
 * Replaces the default `writable: ['INIT']`. Copies reach their recipients in L1, so without this
 * only the sender could fill in the question, before sending.
 */
const answered = { writable: ['L1' as const] }

/**
 * Questions without `answered` belong to the sender, such as the attachment of t6. Option ids
 * follow from the order of the texts, as "Manchmal" is "t7how2", so reordering them changes what
 * the sample answers mean. In t8 the answers given in L1 are anonymous, and t9 stays unpublished.
 */
const campaignsAndSurveys: Seed[] = [
  {
    id: 't6',
    type: 'campaign',
    title: both('Sicherheitsunterweisung', 'Safety briefing'),
    description: both(
      '<p>Bitte lies die Regeln für den Kai und bestätige das.</p>',
      '<p>Please read the rules for the quay and confirm that you have.</p>',
    ),
    questions: [
      question('t6file', 'UPLOAD_DOCUMENT', both('Anhang', 'Attachment')),
      question(
        't6yes',
        'CHECKBOXES',
        both('Ich bestätige, dass ich diese Nachricht gelesen habe', 'I confirm that I have read this message'),
        { ...answered, required: true, readable: ['L1', 'CONFIRM'], choices: 'Ja/Yes' },
      ),
    ],
  },
  {
    id: 't7',
    type: 'survey',
    title: both('Kantine', 'Canteen'),
    description: both('<p>Was sollen wir ändern?</p>', '<p>What should we change?</p>'),
    questions: [
      question('t7how', 'MULTIPLE_CHOICE', both('Wie oft isst du dort?', 'How often do you eat there?'), {
        ...answered,
        required: true,
        choices: 'Täglich/Every day, Manchmal/Sometimes, Nie/Never',
      }),
      question('t7taste', 'SCALE', both('Wie schmeckt es?', 'How do you like the food?'), {
        ...answered,
        lowerBound: 0,
        upperBound: 10,
        leftLabel: both('gar nicht', 'not at all'),
        rightLabel: both('sehr gut', 'very much'),
      }),
      question('t7wish', 'PARAGRAPH_TEXT', both('Wünsche', 'Wishes'), answered),
    ],
  },
  {
    id: 't8',
    type: 'survey',
    title: both('Arbeitsklima', 'Working climate'),
    anonymous: { INIT: false, L1: true, L2: false },
    questions: [
      question('t8climate', 'GRID', both('Wie geht es Ihnen mit …', 'How do you feel about …'), {
        ...answered,
        required: true,
        rows: 'dem Team/the team, den Aufgaben/the tasks, den Zeiten/the hours',
        columns: 'Gut/Good, Geht so/So-so, Schlecht/Bad',
      }),
    ],
  },
  {
    id: 't9',
    type: 'survey',
    published: false,
    title: both('Sommerfest', 'Summer party'),
    questions: [
      question('t9when', 'CHECKBOXES', both('Wann hast du Zeit?', 'When are you free?'), {
        ...answered,
        choices: 'Freitag/Friday, Samstag/Saturday, Sonntag/Sunday',
      }),
    ],
  },
]

/**
 * The keys of `recipients` fit the `flowType`. With the default LEVEL_ONE a form goes to a list
 * under L1, and t1 offers two of them. LEVEL_TWO in t2 adds a list under L2, and LEVEL_ZERO in t3
 * has one under CONFIRM only, which holds an email address instead of people. The costs in t2 are
 * filled in by the first recipient: they are writable in L1 and not readable in INIT. t3 uses
 * every item type that occurs in these templates.
 */
const forms: Seed[] = [
  {
    id: 't1',
    title: both('Urlaubsantrag', 'Holiday request'),
    description: both(
      '<p>Bitte mindestens zwei Wochen vorher senden.</p>',
      '<p>Please send it at least two weeks ahead.</p>',
    ),
    recipients: {
      L1: [
        list('t1lead', both('Teamleitung', 'Team lead'), 'u1'),
        list('t1office', both('Personalbüro', 'Personnel office'), 'u2'),
      ],
    },
    questions: [
      question('t1from', 'DATE', both('Erster Tag', 'First day'), { required: true }),
      question('t1until', 'DATE', both('Letzter Tag', 'Last day'), { required: true }),
      question('t1kind', 'MULTIPLE_CHOICE', both('Art', 'Kind'), {
        choices: 'Erholungsurlaub/Annual leave, Sonderurlaub/Special leave, Unbezahlt/Unpaid',
        hasOtherOption: true,
      }),
      question('t1note', 'PARAGRAPH_TEXT', both('Bemerkung', 'Remark')),
    ],
  },
  {
    id: 't2',
    title: both('Schadensmeldung', 'Damage report'),
    flowType: 'LEVEL_TWO',
    recipients: {
      L1: [list('t2first', both('Werkstatt', 'Workshop'), 'u2')],
      L2: [list('t2second', both('Leitung', 'Management'), 'u1')],
    },
    questions: [
      question('t2place', 'TEXT', both('Wo?', 'Where?'), { required: true }),
      question('t2what', 'CHECKBOXES', both('Was ist beschädigt?', 'What is damaged?'), {
        choices: 'Gebäude/Building, Fahrzeug/Vehicle, Werkzeug/Tool',
        hasOtherOption: true,
      }),
      question('t2photo', 'UPLOAD_IMAGE', both('Fotos', 'Photos')),
      question('t2urgent', 'SCALE', both('Wie dringend?', 'How urgent?'), { lowerBound: 1, upperBound: 5 }),
      question('t2cost', 'TEXT', both('Geschätzte Kosten', 'Estimated costs'), {
        readable: ['L1', 'L2', 'CONFIRM', 'CANCEL'],
        writable: ['L1'],
      }),
    ],
  },
  {
    id: 't3',
    title: both('Kontakt', 'Contact'),
    flowType: 'LEVEL_ZERO',
    config: { activeInPublicArea: true },
    recipients: {
      CONFIRM: [
        {
          id: 't3mail',
          title: both('Empfang', 'Front desk'),
          restriction: { ...people(), emails: ['office@demo.example'] },
        },
      ],
    },
    questions: [
      question('t3name', 'TEXT', both('Ihr Name', 'Your name'), { required: true }),
      question('t3text', 'PARAGRAPH_TEXT', both('Ihre Nachricht', 'Your message'), { required: true }),
      question('t3topic', 'DROP_DOWN', both('Thema', 'Subject'), {
        choices: 'Führungen/Guided tours, Liegeplätze/Berths, Presse/Press',
        hasOtherOption: true,
      }),
      question('t3reply', 'MULTIPLE_CHOICE', both('Wie dürfen wir antworten?', 'How may we answer?'), {
        choices: 'E-Mail/Email, Telefon/Phone',
      }),
      question(
        't3contact',
        'TEXT',
        both('Ihre E-Mail-Adresse oder Telefonnummer', 'Your email address or phone number'),
      ),
      question('t3days', 'CHECKBOXES', both('An welchen Tagen?', 'On which days?'), {
        choices: 'Montag/Monday, Mittwoch/Wednesday, Freitag/Friday',
      }),
      question('t3day', 'DATE', both('Wunschtermin', 'Preferred date')),
      question('t3time', 'TIME', both('Uhrzeit', 'Time')),
      question('t3rate', 'SCALE', both('Wie gefällt Ihnen unser Hafen?', 'How do you like our harbour?'), {
        lowerBound: 0,
        upperBound: 10,
        leftLabel: both('gar nicht', 'not at all'),
        rightLabel: both('sehr', 'a lot'),
      }),
      question('t3grid', 'GRID', both('Was interessiert Sie?', 'What interests you?'), {
        rows: 'Schiffe/Ships, Kräne/Cranes, Geschichte/History',
        columns: 'Sehr/Very much, Etwas/A little, Nicht/Not at all',
      }),
      question('t3photo', 'UPLOAD_IMAGE', both('Bilder', 'Pictures')),
      question('t3file', 'UPLOAD_DOCUMENT', both('Dateien', 'Files')),
    ],
  },
  {
    id: 't4',
    title: both('Feedback', 'Feedback'),
    config: { activeInPublicArea: true },
    recipients: { L1: [list('t4desk', both('Leitung', 'Management'), 'u1')] },
    questions: [
      question('t4text', 'PARAGRAPH_TEXT', both('Was können wir besser machen?', 'What can we do better?'), {
        required: true,
      }),
    ],
  },
  {
    id: 't5',
    title: both('Ausrüstung', 'Equipment'),
    config: { oncePerUser: true },
    recipients: { L1: [list('t5store', both('Lager', 'Store'), 'u2')] },
    questions: [
      question('t5what', 'DROP_DOWN', both('Was brauchst du?', 'What do you need?'), {
        required: true,
        choices: 'Helm/Helmet, Handschuhe/Gloves, Schwimmweste/Life jacket',
      }),
      question('t5size', 'TEXT', both('Größe', 'Size')),
    ],
  },
]

/**
 * `map` passes the index along, which becomes the position. Each call builds new templates and
 * items, but titles, descriptions and recipients given in a seed are taken over without being
 * copied.
 */
export const templates = () => [...campaignsAndSurveys, ...forms].map(template)
