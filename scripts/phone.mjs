// `BACKEND=https://… npm run phone` makes the native projects of the phone app, or brings them up to date: docs/phone-app.md
import { copyFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { buildApp, install, run } from './setup.mjs'

const SCHEME = 'tellimora'
const IOS_PROJECT = 'ios/App/App.xcodeproj/project.pbxproj'

/** What iOS tells people when it asks them for the app. */
const usageTexts = {
  NSCameraUsageDescription: 'Take pictures that you send, and scan tickets.',
  NSMicrophoneUsageDescription: 'Record voice messages.',
  NSPhotoLibraryUsageDescription: 'Choose pictures that you send.',
  NSPhotoLibraryAddUsageDescription: 'Save pictures that you have received.',
  NSLocationWhenInUseUsageDescription: 'Show where you are on the map.',
  NSFaceIDUsageDescription: 'Unlock the app.',
  NSContactsUsageDescription: 'Add the support of your organisation to your contacts.',
  NSCalendarsUsageDescription: 'Show your appointments beside events, and add events to them.',
  NSCalendarsFullAccessUsageDescription: 'Show your appointments beside events, and add events to them.',
  NSCalendarsWriteOnlyAccessUsageDescription: 'Add events to your calendar.',
  NSRemindersUsageDescription: 'The app does not use your reminders.',
  NSRemindersFullAccessUsageDescription: 'The app does not use your reminders.',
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
const change = (path, work) => writeFileSync(path, work(read(path)))
/** Puts a text before the last `end`. */
const add = (addition, end) => (text) =>
  text.slice(0, text.lastIndexOf(end)) + addition + text.slice(text.lastIndexOf(end))

const { version, dependencies } = readJson('package.json')
const { appId } = readJson('capacitor.config.json')
/** Stores take an update only with a higher number: 3.8.2 is 30802. */
const versionNumber = version.split('.').reduce((number, part) => number * 100 + Number(part), 0)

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

/** Our own Java, and where it stands in the project. */
const javaFiles = ['phone/AutostartPlugin.java', 'phone/MainActivity.java'].map((source) => ({
  source,
  path: source.replace('phone', `android/app/src/main/java/${appId.replaceAll('.', '/')}`),
  text: `package ${appId};\n\n${read(source)}`,
}))

function completeAndroid() {
  const main = 'android/app/src/main'
  const plugin = read('phone/AutostartPlugin.java')
  for (const { path, text } of javaFiles) writeFileSync(path, text)

  const link = `
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="${SCHEME}" />
            </intent-filter>
`
  const rights = permissions.map((name) => `    <uses-permission android:name="android.permission.${name}" />\n`)
  const makers = [...plugin.matchAll(/{ "([\w.]+)"/g)].map(([, name]) => `        <package android:name="${name}" />\n`)
  const queries = `    <queries>\n${makers.join('')}    </queries>\n`
  change(`${main}/AndroidManifest.xml`, add(link, '\n        </activity>'))
  change(`${main}/AndroidManifest.xml`, add(rights.join('') + queries, '</manifest>'))
  // The scanner asks for Android 8.
  change('android/variables.gradle', (text) => text.replace(/minSdkVersion = \d+/, 'minSdkVersion = 26'))
}

/** An older project keeps its Java, which can have been changed there. */
function compareJava() {
  for (const { source, path, text } of javaFiles)
    if (!existsSync(path) || read(path) !== text)
      console.log(`${path} differs from ${source}: take over what is new there.`)
}

function setAndroidVersion() {
  change('android/app/build.gradle', (text) =>
    text
      .replace(/versionCode \d+/, `versionCode ${versionNumber}`)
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

function completeIos() {
  const texts = Object.entries(usageTexts).map(([key, text]) => `\t<key>${key}</key>\n\t<string>${text}</string>\n`)
  const link = `\t<key>CFBundleURLTypes</key>
	<array>
		<dict>
			<key>CFBundleURLName</key>
			<string>${appId}</string>
			<key>CFBundleURLSchemes</key>
			<array>
				<string>${SCHEME}</string>
			</array>
		</dict>
	</array>
`
  change('ios/App/App/Info.plist', add(texts.join('') + link, '</dict>\n</plist>'))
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
  change(IOS_PROJECT, (text) => text.replace(/^.*capacitor\.config\.json.*\n/gm, likeConfig))
}

function setIosVersion() {
  change(IOS_PROJECT, (text) =>
    text
      // Older systems, which Capacitor would do with, have a web view that the app doesn't run in.
      .replaceAll('IPHONEOS_DEPLOYMENT_TARGET = 15.0', 'IPHONEOS_DEPLOYMENT_TARGET = 16.4')
      .replace(/CURRENT_PROJECT_VERSION = [^;]+/g, `CURRENT_PROJECT_VERSION = ${versionNumber}`)
      .replace(/MARKETING_VERSION = [^;]+/g, `MARKETING_VERSION = ${version}`),
  )
}

function stop(reason) {
  console.error(reason)
  process.exit(1)
}
if (Number(process.versions.node.split('.')[0]) < 22) stop('Capacitor needs Node.js 22 or later.')
if (!process.env.BACKEND?.startsWith('https://'))
  stop('BACKEND must name your server, as in "BACKEND=https://api.example.com npm run phone". Phones insist on https.')

install()
buildApp('dist-device', { TARGET: 'device' })
update('android', completeAndroid)
compareJava()
setAndroidVersion()
leaveOutPush()
update('ios', completeIos)
setIosVersion()
