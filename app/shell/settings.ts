import type { Multilingual } from './records'

/**
 * The build settings: what differs between one customer's app and the next, but for its pictures (see README.md).
 *
 * `npm start` builds the profile "tellimora" for browsers. Environment variables choose another build:
 *   PROFILE=multi   one app for many organisations: a visitor first looks for the own one
 *   TARGET=device   the build that runs inside the native shell
 *   BACKEND=https://api.example.com   an app for this server, in place of the one that delivers the page
 * A value that is left out counts as off.
 */
export interface Settings {
  /** The environment that the app talks to. */
  environment: {
    name: 'production' | 'development'
    /** Origin of the REST back end, as "https://api.example.com". "same-origin": the address that delivered the page. */
    baseurl: string
    /** Origin of the chat broker, as "wss://chat.example.com". "same-origin" as above. */
    baseurlMessagesWebsocket: string
    /** Lets the developer tools of browsers look into the components of a finished build. */
    frameworkDebugInfoEnabled: boolean
    /* These stand in `app.env.config` for outside tools; the app has nothing that they switch. */
    routerDebugEnabled: boolean
    zvDebugEnabled: boolean
    /** Lets features that need the native shell run in a browser during development. */
    mockNativeShellInBrowser: boolean
  }
  settings: {
    /** Kind of organisation that the texts address. */
    tenantType: 'company' | 'school' | 'kindergarten' | 'organization' | 'group'
    serverAppKey: string
    /** The organisation of this build; another one can replace it while the app runs. */
    serverTenantKey: string
    /** Set while the app runs. */
    serverTenantName?: string
    appName: string
    /** Ids of the native app, by which stores know it. */
    appIdentifierIos: string
    appIdentifierAndroid: string
    /** Numeric identifier in the iOS store. */
    appleId: string
    appleAppStoreUrlEnglish: string
    appleAppStoreUrlGerman: string
    googlePlayStoreUrlEnglish: string
    googlePlayStoreUrlGerman: string
    /** The iOS app comes from a private business store. */
    iosStoreBusinessManager: boolean
    /** Where the installation package of the Android app can be loaded, for phones without a store. */
    apkDownloadBaseUrl?: string
    /** Host of the web app: forms shared links and recognises links that lead back into the app. */
    webappHostname: string
    /** Opens the installed app. */
    customUrlScheme: string
    /** The tab that a group opens on. */
    defaultTab: 'chat' | 'events'
    numberOfAvatarImages: number
    /* These wait for an outside map service in place of the built-in one (`mapProvider`). */
    googleMapsApiKeyBrowser: string
    googleMapsApiKeyAndroid: string
    googleMapsApiKeyIOs: string
    googleMapsApiKeyDevelopment: string
    /** Marks the device registrations of an internal test build. */
    isEmployeesBeta?: boolean
    /** Addresses at this mail domain pass every tenant's whitelist. */
    whitelistExemptMailDomain?: string
    /** Users with an address at one of these domains can switch between tenants. */
    tenantSwitchMailDomains: string[]
    /** The account with which the stores' reviewers sign in. */
    storeReviewUsername?: string
    /** In-app guidance of an outside vendor; off without both values. */
    userGuidanceAccountId?: string
    userGuidanceScriptUrl?: string
    /** Help-desk widget of an outside vendor; the address carries the widget's key. */
    helpDeskScriptUrl?: string
    /** Explains how calendar programs subscribe to the app's dates. */
    calendarHelpUrl?: string
    /* These explain a subject to administrators. */
    userImportHelpUrl?: string
    userGroupHelpUrl?: string
    dispatchHelpUrl?: string
    formHelpUrls?: Partial<Record<'form' | 'campaign' | 'survey', string>>
    designHelpUrl?: string
    companySignInHelpUrl?: string
    /** Scripts that turn links to social networks into their posts. */
    socialEmbedScriptUrls: string[]
    /** Receives reports of failures; without it they only stand in the browser's console. */
    errorReportingUrl?: string
    /** Named as author in PDF files. */
    pdfAuthor: string
  }
  features: {
    /** One app for many organisations: a visitor first looks for the own one. */
    tenantKeyRequired: boolean
    tenantKeyRequiredProperties?: { contactEmailAddress: string; requestDemoLink: string }
    introWalkthrough: { enabled: boolean; justScreens: boolean; noOfSlides: number; distinguishPhoneAndTablet: boolean }
    /** News channels exist. */
    contentModule: boolean
  }
  switches: {
    enableRemoteErrorLogging?: boolean
    enablePublicArea?: boolean
    showActionsInPublicArea?: boolean
    showDevEnvironmentInfo?: boolean
    showEmailNotificationSettingsButton?: boolean
    defaultValueForHideParticipationStateNotHavingReplied?: boolean
    /* These wait for a server that describes its pages to social networks, which run no scripts. */
    useFacebookMetaData?: boolean
    useTwitterMetaData?: boolean
    /** Questions about the organisation, for everybody. */
    quiz?: QuizConfig
  }
  page: {
    /** Colour of the browser's own frame until the tenant's is known. */
    themeColor: string
    /** App identifier of the iOS store banner; no banner without it. */
    storeBannerId?: string
    /** Outside hosts that the page may load from. Pictures and embedded pages may come from everywhere. */
    contentSecurityHosts: { script: string[]; style: string[]; font: string[]; connect: string[] }
    /**
     * Players that texts may show, by their origins: "https://www.youtube.com", "https://player.vimeo.com",
     * "https://www.dailymotion.com", "https://open.spotify.com". Without any, the editor has no tool for videos, and those that are in
     * a text already are links. A player learns who watches: readers are asked first.
     */
    videoHosts: string[]
    /** Origin of the local development server, which has no deployed versions to look for. */
    localDevelopmentServer: string
  }
}

interface QuizConfig {
  names: Multilingual
  /** The quiz stands in the visitors' menu, too. */
  activeInPublicArea: boolean
  /** In the order in which they are asked; one answer of each is right. */
  questions: { question: Multilingual; answers: { answer: Multilingual; correctAnswer: boolean }[] }[]
  resultConfig: { positiveFeedback: Multilingual; negativeFeedback: Multilingual }
}

const quiz: QuizConfig = {
  names: { en: 'Port quiz', de: 'Hafenquiz' },
  activeInPublicArea: true,
  questions: [
    {
      question: { en: 'What is the front of a ship called?', de: 'Wie heißt der vordere Teil eines Schiffs?' },
      answers: [
        { answer: { en: 'Stern', de: 'Heck' }, correctAnswer: false },
        { answer: { en: 'Bow', de: 'Bug' }, correctAnswer: true },
        { answer: { en: 'Keel', de: 'Kiel' }, correctAnswer: false },
      ],
    },
    {
      question: {
        en: 'Who guides large ships into the port?',
        de: 'Wer bringt große Schiffe sicher in den Hafen?',
      },
      answers: [
        { answer: { en: 'A pilot', de: 'Eine Lotsin oder ein Lotse' }, correctAnswer: true },
        { answer: { en: 'The crane operator', de: 'Die Kranführung' }, correctAnswer: false },
        { answer: { en: 'The lighthouse keeper', de: 'Die Leuchtturmwache' }, correctAnswer: false },
      ],
    },
    {
      question: { en: 'How long is a standard container?', de: 'Wie lang ist ein Standardcontainer?' },
      answers: [
        { answer: { en: '10 feet', de: '3 Meter' }, correctAnswer: false },
        { answer: { en: '20 feet', de: '6 Meter' }, correctAnswer: true },
        { answer: { en: '80 feet', de: '24 Meter' }, correctAnswer: false },
      ],
    },
  ],
  resultConfig: {
    positiveFeedback: {
      en: 'Well done! You would find your way around our port.',
      de: 'Stark! In unserem Hafen findest du dich zurecht.',
    },
    negativeFeedback: {
      en: 'The next tide will come: have another try!',
      de: 'Die nächste Flut kommt bestimmt: Versuch es noch einmal!',
    },
  },
}

const tellimora: Settings = {
  environment: {
    name: 'production',
    baseurl: 'same-origin',
    baseurlMessagesWebsocket: 'same-origin',
    frameworkDebugInfoEnabled: false,
    routerDebugEnabled: false,
    zvDebugEnabled: false,
    mockNativeShellInBrowser: false,
  },
  settings: {
    tenantType: 'organization',
    serverAppKey: 'tellimora',
    serverTenantKey: 'tellimora',
    appName: 'Tellimora',
    appIdentifierIos: 'example.tellimora.app',
    appIdentifierAndroid: 'example.tellimora.app',
    appleId: '',
    appleAppStoreUrlEnglish: '',
    appleAppStoreUrlGerman: '',
    googlePlayStoreUrlEnglish: '',
    googlePlayStoreUrlGerman: '',
    iosStoreBusinessManager: false,
    webappHostname: 'app.tellimora.example',
    customUrlScheme: 'tellimora',
    defaultTab: 'chat',
    numberOfAvatarImages: 17,
    googleMapsApiKeyBrowser: '',
    googleMapsApiKeyAndroid: '',
    googleMapsApiKeyIOs: '',
    googleMapsApiKeyDevelopment: '',
    tenantSwitchMailDomains: [],
    socialEmbedScriptUrls: [],
    pdfAuthor: 'Tellimora',
  },
  features: {
    tenantKeyRequired: false,
    introWalkthrough: { enabled: false, justScreens: true, noOfSlides: 4, distinguishPhoneAndTablet: true },
    contentModule: true,
  },
  switches: {
    enableRemoteErrorLogging: true,
    enablePublicArea: true,
    showActionsInPublicArea: true,
    showDevEnvironmentInfo: true,
    showEmailNotificationSettingsButton: true,
    defaultValueForHideParticipationStateNotHavingReplied: false,
    useFacebookMetaData: true,
    useTwitterMetaData: false,
    quiz,
  },
  page: {
    themeColor: '#0a6c74',
    contentSecurityHosts: { script: [], style: [], font: [], connect: [] },
    videoHosts: [],
    localDevelopmentServer: 'http://localhost:3001',
  },
}

const multi: Settings = {
  ...tellimora,
  settings: { ...tellimora.settings, serverTenantKey: '', tenantSwitchMailDomains: ['demo.example'] },
  features: {
    ...tellimora.features,
    tenantKeyRequired: true,
    tenantKeyRequiredProperties: {
      contactEmailAddress: 'support@tellimora.example',
      requestDemoLink: 'https://tellimora.example/demo',
    },
  },
}

const profiles: Record<string, Settings> = { tellimora, multi }

export type BuildTargetName = 'browser' | 'device'

/** The settings of one build. The device build has no page address of its own, so it names the back end's. */
export function settingsFor(profile: string, target: BuildTargetName, baseurl?: string): Settings {
  const chosen = profiles[profile]
  if (!chosen) throw new Error(`Unknown PROFILE "${profile}", known: ${Object.keys(profiles).join(', ')}`)
  const origin = baseurl || (target === 'device' ? 'http://localhost:3000' : undefined)
  if (origin === undefined) return chosen
  const environment = {
    ...chosen.environment,
    baseurl: origin,
    baseurlMessagesWebsocket: origin.replace(/^http/, 'ws'),
  }
  return { ...chosen, environment }
}
