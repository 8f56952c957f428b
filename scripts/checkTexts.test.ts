// @vitest-environment node
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, expect, test } from 'vitest'

/**
 * Runs the script as its own process, so the exit status is tested along with the messages. The
 * script's path is relative, so tests must start in the project's root. Without the filter, empty
 * output would give [''] instead of no problems.
 */
const check = (folder: string) => {
  const { status, stderr } = spawnSync(process.execPath, ['scripts/checkTexts.mjs', folder], { encoding: 'utf8' })
  return { status, problems: stderr.trim().split('\n').filter(Boolean) }
}
/**
 * Made once, but removed after each test: the second test gets it back through the recursive
 * mkdirSync.
 */
const folder = mkdtempSync(join(tmpdir(), 'texts-'))
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('every text that the app asks for exists in both languages with the same parameters', () => {
  expect(check('.')).toEqual({ status: 0, problems: [] })
})

test('missing texts and different parameters are found, other quoted words with dots are left alone', () => {
  // The script reads all five tables, so even empty ones must exist. `area.language.${code}`
  // passes because a key begins that way, and 'area.label' because keys continue it;
  // 'home.main.start' is outside a call and in no known area.
  const files = {
    'i18n/json/en.json': { 'area.label.one': 'Hi {{ name }}', 'area.label.two': 'Two', 'area.language.de': 'German' },
    'i18n/json/de.json': { 'area.label.one': 'Hallo {{ user }}', 'area.language.de': 'Deutsch' },
    'i18n/json/de_formally.json': {},
    'i18n/json/en_tenant.json': {},
    'i18n/json/de_tenant.json': {},
    'app/Screen.vue': `<p :title="t('area.label.one')">{{ t("other.lost") }} {{ tHtml(\`area.language.\${code}\`) }}</p>`,
    'app/screen.ts': `const key = 'area.label.gone'; t('area.langs.' + code); router.push('home.main.start'); const part = 'area.label'`,
    'app/screen.test.ts': `t('only.a.test')`,
  }
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content))
  }

  const { status, problems } = check(folder)
  expect(status).toBe(1)
  // Sorted, because the script groups its output by kind of problem and reads folders in no
  // promised order.
  expect(problems.sort()).toEqual([
    'app/Screen.vue: no text for "other.lost"',
    'app/screen.ts: no text for "area.label.gone"',
    'app/screen.ts: no text for "area.langs."',
    'de.json: "area.label.one" takes (user), in en.json (name)',
    'de.json: "area.label.two" is missing',
  ])
})
