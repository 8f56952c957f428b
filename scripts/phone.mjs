// `BACKEND=https://… npm run phone` makes the native projects of the phone app, or brings them up to date: docs/phone-app.md
import { copyFileSync, cpSync, existsSync, mkdirSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { buildApp, install, run } from './setup.mjs'

const SETTINGS = 'app/shell/settings.ts'
const IOS_PROJECT = 'ios/App/App.xcodeproj/project.pbxproj'

const calendar = [
  'Show your appointments beside events, and add events to them.',
  'Eigene Termine neben denen der App zeigen und Termine in den Kalender eintragen.',
]
const reminders = ['The app does not use your reminders.', 'Die App verwendet keine Erinnerungen.']

/** What iOS tells people when it asks them for the app, in English and German. */
const usageTexts = {
  NSCameraUsageDescription: [
    'Take pictures that you send, and scan tickets.',
    'Bilder zum Versenden aufnehmen und Tickets scannen.',
  ],
  NSMicrophoneUsageDescription: ['Record voice messages.', 'Sprachnachrichten aufnehmen.'],
  NSPhotoLibraryUsageDescription: ['Choose pictures that you send.', 'Bilder zum Versenden auswählen.'],
  NSPhotoLibraryAddUsageDescription: ['Save pictures that you have received.', 'Empfangene Bilder speichern.'],
  NSLocationWhenInUseUsageDescription: ['Show where you are on the map.', 'Den eigenen Standort auf der Karte zeigen.'],
  NSFaceIDUsageDescription: ['Unlock the app.', 'Die App entsperren.'],
  NSContactsUsageDescription: [
    'Add the support of your organization to your contacts.',
    'Den Support der Organisation zu den Kontakten hinzufügen.',
  ],
  NSCalendarsUsageDescription: calendar,
  NSCalendarsFullAccessUsageDescription: calendar,
  NSCalendarsWriteOnlyAccessUsageDescription: ['Add events to your calendar.', 'Termine in den Kalender eintragen.'],
  NSRemindersUsageDescription: reminders,
  NSRemindersFullAccessUsageDescription: reminders,
}

const permissions = [
  'ACCESS_NETWORK_STATE', // without it the page takes itself for online
  'CAMERA',
  'RECORD_AUDIO',
  'MODIFY_AUDIO_SETTINGS',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'READ_CALENDAR',
  'WRITE_CALENDAR',
  'READ_CONTACTS',
  'WRITE_CONTACTS',
]

const read = (path) => readFileSync(path, 'utf8')
const readJson = (path) => JSON.parse(read(path))
const writeJson = (path, value) => writeFileSync(path, `${JSON.stringify(value, null, 2)}\n`)
const change = (path, work) => writeFileSync(path, work(read(path)))
/** Puts a text before the last `end`. */
const add = (addition, end) => (text) =>
  text.slice(0, text.lastIndexOf(end)) + addition + text.slice(text.lastIndexOf(end))

function stop(reason) {
  console.error(reason)
  process.exit(1)
}
if (Number(process.versions.node.split('.')[0]) < 22) stop('Capacitor needs Node.js 22 or later.')
if (!process.env.BACKEND?.startsWith('https://'))
  stop('BACKEND must name your server, as in "BACKEND=https://api.example.com npm run phone". Phones insist on https.')
if (read('phone/logo.svg') !== read('images/logo.svg'))
  stop('images/logo.svg has changed. "node images/render.mjs" draws icon and splash screen from it.')

install()
const { runnerImport } = await import('vite')
const load = async (path) => (await runnerImport(path)).module
const { settings, storeNumber } = await load('./scripts/phoneNames.ts')
const { appName, appIdentifierAndroid, appIdentifierIos, customUrlScheme, webappHostname } = settings
/** Mails name screens behind "/#". */
const webPaths = ['/', ...Object.keys((await load('./app/entrance/linkPaths.ts')).linkPaths)]
const { version, dependencies } = readJson('package.json')
const buildNumber = storeNumber(version)
if (!buildNumber)
  stop(
    `Stores can't tell that ${version} follows another version. Call it 3.9.0 in package.json, or 3.9.0-beta.1 before that.`,
  )

/** Copies app and plugins into the project. A new one is completed; from then on it belongs to whoever makes the app. */
function update(platform, complete) {
  const isNew = !existsSync(platform)
  const command = [`@capacitor/cli@${dependencies['@capacitor/core']}`, isNew ? 'add' : 'sync', platform]
  try {
    run('npx', ['--yes', ...command])
    if (isNew) complete()
  } catch (error) {
    if (isNew) rmSync(platform, { recursive: true, force: true }) // half a project would count as one
    throw error
  }
}

/** Our own Java, and where it stands in the project: in the package with which that began. */
function javaFiles() {
  const [, name] = /namespace = "(.+)"/.exec(read('android/app/build.gradle'))
  return ['phone/AutostartPlugin.java', 'phone/MainActivity.java'].map((source) => ({
    source,
    path: source.replace('phone', `android/app/src/main/java/${name.replaceAll('.', '/')}`),
    text: `package ${name};\n\n${read(source)}`,
  }))
}

function completeAndroid() {
  const main = 'android/app/src/main'
  const plugin = read('phone/AutostartPlugin.java')
  for (const { path, text } of javaFiles()) writeFileSync(path, text)

  const link = (data, attribute = '') => `
            <intent-filter${attribute}>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
${data.map((value) => `                <data android:${value} />\n`).join('')}            </intent-filter>
`
  const web = ['scheme="https"', `host="${webappHostname}"`, ...webPaths.map((path) => `path="${path}"`)]
  const links = link([`scheme="${customUrlScheme}"`]) + link(web, ' android:autoVerify="true"')
  const rights = permissions.map((name) => `    <uses-permission android:name="android.permission.${name}" />\n`)
  const makers = [...plugin.matchAll(/{ "([\w.]+)"/g)].map(([, name]) => `        <package android:name="${name}" />\n`)
  const queries = `    <queries>\n${makers.join('')}    </queries>\n`
  change(`${main}/AndroidManifest.xml`, add(links, '\n        </activity>'))
  change(`${main}/AndroidManifest.xml`, add(rights.join('') + queries, '</manifest>'))
  writeJson('android/assetlinks.json', [
    {
      relation: ['delegate_permission/common.handle_all_urls'],
      target: {
        namespace: 'android_app',
        package_name: appIdentifierAndroid,
        sha256_cert_fingerprints: ['FINGERPRINT'],
      },
    },
  ])
  // It would hold the session.
  change(`${main}/AndroidManifest.xml`, (text) => text.replace('allowBackup="true"', 'allowBackup="false"'))

  // From Android 8 on icons have two layers, and all else of Capacitor's has no use.
  for (const path of readdirSync(`${main}/res`, { encoding: 'utf8', recursive: true }))
    if (/^drawable|\.png$/.test(path)) rmSync(`${main}/res/${path}`, { recursive: true, force: true })
  cpSync('phone/res', `${main}/res`, { recursive: true })
  change(`${main}/res/values/styles.xml`, (text) =>
    text.replace(
      '<item name="android:background">@drawable/splash</item>',
      `<item name="windowSplashScreenBackground">@color/splash</item>
        <item name="windowSplashScreenAnimatedIcon">@drawable/splash_icon</item>`,
    ),
  )
  // The scanner asks for Android 8.
  change('android/variables.gradle', (text) => text.replace(/minSdkVersion = \d+/, 'minSdkVersion = 26'))
}

/** An older project keeps its Java, which can have been changed there. */
function compareJava() {
  for (const { source, path, text } of javaFiles())
    if (!existsSync(path) || read(path) !== text)
      console.log(`${path} differs from ${source}: take over what is new there.`)
}

/** A project keeps the name, id and links that it began with, or those that somebody has given it there. */
function compareNames() {
  const path = 'android/app/src/main'
  const places = [
    ['android/app/build.gradle', `applicationId "${appIdentifierAndroid}"`],
    [`${path}/res/values/strings.xml`, `>${appName}<`],
    [`${path}/AndroidManifest.xml`, `android:scheme="${customUrlScheme}"`],
    [`${path}/AndroidManifest.xml`, `android:host="${webappHostname}"`],
    ['android/assetlinks.json', `"${appIdentifierAndroid}"`],
    [IOS_PROJECT, `PRODUCT_BUNDLE_IDENTIFIER = ${appIdentifierIos};`],
    ['ios/App/App/Info.plist', `<string>${appName}</string>`],
    ['ios/App/App/Info.plist', `<string>${customUrlScheme}</string>`],
    ['ios/App/App/App.entitlements', `applinks:${webappHostname}`],
    ['ios/apple-app-site-association', `.${appIdentifierIos}"`],
  ]
  const plain = (text) => text.replaceAll('\\', '').replaceAll('&lt;', '<').replaceAll('&amp;', '&')
  for (const [file, words] of places)
    if (!existsSync(file) || !plain(read(file)).includes(words))
      console.log(`${file} lacks what ${SETTINGS} names: ${words}`)
}

function setAndroidVersion() {
  change('android/app/build.gradle', (text) =>
    text
      .replace(/versionCode \d+/, `versionCode ${buildNumber}`)
      .replace(/versionName ".*"/, `versionName "${version}"`),
  )
}

/** Without the keys the plugin would end the app at the first sign-in. */
function leaveOutPush() {
  if (existsSync('android/app/google-services.json')) return
  change('android/app/src/main/assets/capacitor.plugins.json', (text) =>
    JSON.stringify(JSON.parse(text).filter(({ pkg }) => pkg !== '@capacitor/push-notifications')),
  )
  console.log('No android/app/google-services.json: this Android app gets no push notifications.')
}

/** Lines of a file with keys and texts, as iOS has it for each language. */
const stringsOf = (language) =>
  Object.entries(usageTexts)
    .map(([key, texts]) => `${key} = "${texts[language]}";\n`)
    .join('')

function completeIos() {
  const texts = Object.entries(usageTexts).map(([key, [text]]) => `\t<key>${key}</key>\n\t<string>${text}</string>\n`)
  const link = `\t<key>CFBundleURLTypes</key>
	<array>
		<dict>
			<key>CFBundleURLName</key>
			<string>${appIdentifierIos}</string>
			<key>CFBundleURLSchemes</key>
			<array>
				<string>${customUrlScheme}</string>
			</array>
		</dict>
	</array>
`
  change('ios/App/App/Info.plist', add(texts.join('') + link, '</dict>\n</plist>'))
  for (const [index, language] of ['en', 'de'].entries()) {
    mkdirSync(`ios/App/App/${language}.lproj`)
    writeFileSync(`ios/App/App/${language}.lproj/InfoPlist.strings`, stringsOf(index))
  }
  writeFileSync(
    'ios/App/App/App.entitlements',
    `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>com.apple.developer.associated-domains</key>
	<array>
		<string>applinks:${webappHostname}</string>
	</array>
</dict>
</plist>
`,
  )
  // Whatever else stands behind "#" belongs to browsers, such as the answer of a company's sign-in.
  const components = webPaths.map((path) => (path === '/' ? { '/': path, '#': '/*' } : { '/': path }))
  writeJson('ios/apple-app-site-association', {
    applinks: { details: [{ appIDs: [`TEAM.${appIdentifierIos}`], components }] },
  })

  rmSync('ios/App/App/Assets.xcassets/Splash.imageset', { recursive: true })
  cpSync('phone/Assets.xcassets', 'ios/App/App/Assets.xcassets', { recursive: true })

  // The system tells these of push notifications, and the plugin listens to them.
  const push = `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`
  change('ios/App/App/AppDelegate.swift', add(push, '}'))

  // Apple refuses apps that don't say why their plugins ask for such things as the time of a file.
  const reasons = 'PrivacyInfo.xcprivacy'
  copyFileSync(`phone/${reasons}`, `ios/App/App/${reasons}`)
  const likeConfig = (line) =>
    line + line.replaceAll('capacitor.config.json', reasons).replaceAll('50379B', '50379C').replace('.json', '.xml')
  change(IOS_PROJECT, (text) =>
    text
      .replace(/^.*capacitor\.config\.json.*\n/gm, likeConfig)
      .replace(
        /(\t+)PRODUCT_BUNDLE_IDENTIFIER = .*/g,
        `$1PRODUCT_BUNDLE_IDENTIFIER = ${appIdentifierIos};\n$1CODE_SIGN_ENTITLEMENTS = App/App.entitlements;`,
      ),
  )
  change(IOS_PROJECT, addStrings)
}

/** Tells Xcode of the texts: one entry, whose file is another one in each language. */
function addStrings(text) {
  const [entry, built, en, de] = [1, 2, 3, 4].map((number) => `7E11A${number}`.padEnd(24, '0'))
  const file = (id, language) =>
    `\t\t${id} /* ${language} */ = {isa = PBXFileReference; lastKnownFileType = text.plist.strings; name = ${language}; path = ${language}.lproj/InfoPlist.strings; sourceTree = "<group>"; };`
  const additions = [
    [
      '/* Begin PBXBuildFile section */',
      `\t\t${built} /* InfoPlist.strings in Resources */ = {isa = PBXBuildFile; fileRef = ${entry} /* InfoPlist.strings */; };`,
    ],
    ['/* Begin PBXFileReference section */', `${file(en, 'en')}\n${file(de, 'de')}`],
    [
      '/* Begin PBXVariantGroup section */',
      `\t\t${entry} /* InfoPlist.strings */ = {
			isa = PBXVariantGroup;
			children = (
				${en} /* en */,
				${de} /* de */,
			);
			name = InfoPlist.strings;
			sourceTree = "<group>";
		};`,
    ],
    ['/* Info.plist */,', `\t\t\t\t${entry} /* InfoPlist.strings */,`],
    ['/* Assets.xcassets in Resources */,', `\t\t\t\t${built} /* InfoPlist.strings in Resources */,`],
    ['knownRegions = (', '\t\t\t\tde,'],
  ]
  return additions.reduce((whole, [place, addition]) => {
    if (!whole.includes(place)) throw new Error(`${IOS_PROJECT} has no "${place}" any more.`)
    return whole.replace(place, `${place}\n${addition}`)
  }, text)
}

function setIosVersion() {
  change(IOS_PROJECT, (text) =>
    text
      // Older systems, which Capacitor would do with, have a web view that the app doesn't run in.
      .replaceAll('IPHONEOS_DEPLOYMENT_TARGET = 15.0', 'IPHONEOS_DEPLOYMENT_TARGET = 16.4')
      .replace(/CURRENT_PROJECT_VERSION = [^;]+/g, `CURRENT_PROJECT_VERSION = ${buildNumber}`)
      .replace(/MARKETING_VERSION = [^;]+/g, `MARKETING_VERSION = ${version.split('-')[0]}`),
  )
}

buildApp('dist-device', { TARGET: 'device' })
update('android', completeAndroid)
compareJava()
setAndroidVersion()
leaveOutPush()
update('ios', completeIos)
setIosVersion()
compareNames()
