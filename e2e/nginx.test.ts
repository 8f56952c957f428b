// @vitest-environment node
import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { messagesOf } from '../backend/chat/messages'
import { claimsOf } from '../backend/frame/rights'
import { findNginx } from '../scripts/setup.mjs'
import { useApp } from './support'

/**
 * Puts a real nginx, running the configuration in docs/nginx.conf, in front of the app and checks
 * what browsers get through it. Before the tests, the example hosts, ports and paths in that file
 * are replaced by local ones, and nginx starts in a temporary folder that also takes its logs. The
 * tests reach it through `origin`, while `app` changes and reads the state of the backend behind
 * it. Without an nginx on the machine the whole group is skipped.
 */
const app = useApp()
const nginx = findNginx()

/**
 * Listening on port 0 makes the system choose a port. The server has to be closed completely
 * before nginx can bind the same number.
 */
async function freePort() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  await once(server, 'close')
  return port
}

describe.skipIf(!nginx)('behind nginx with the file for those who run the app', () => {
  let folder: string
  let origin: string
  let server: ChildProcess

  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'nginx-'))
    const [key, certificate] = [join(folder, 'key.pem'), join(folder, 'certificate.pem')]
    // With -nodes the key has no passphrase, which nginx would otherwise ask for when it starts.
    const kind = ['-x509', '-newkey', 'rsa:2048', '-nodes', '-subj', '/CN=localhost']
    execFileSync('openssl', ['req', ...kind, '-keyout', key, '-out', certificate], { stdio: 'ignore' })
    // A relative target would count from the link's own folder, hence resolve. The app must have
    // been built into dist before.
    symlinkSync(resolve('dist'), join(folder, 'localhost'))

    const [port, plainPort] = [await freePort(), await freePort()]
    origin = `https://localhost:${port}`
    // The entries are replaced in this order, as plain text. The two host names are matched only
    // as a pair, so the certificate paths, which have just the first, are still whole when their
    // own entries come. An entry that the file doesn't contain changes nothing and raises no
    // error.
    const own = {
      'listen 443': `listen ${port}`,
      'listen 80': `listen ${plainPort}`,
      'app.example.com api.example.com': 'localhost',
      '/etc/letsencrypt/live/app.example.com/fullchain.pem': certificate,
      '/etc/letsencrypt/live/app.example.com/privkey.pem': key,
      '/var/www/tellimora': folder,
      '/var/log/nginx': folder,
      '127.0.0.1:3000': `127.0.0.1:${app.port}`,
    }
    const site = readFileSync('docs/nginx.conf', 'utf8')
    writeFileSync(
      join(folder, 'site.conf'),
      Object.entries(own).reduce((text, [word, ours]) => text.replaceAll(word, ours), site),
    )
    const temporary = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi']
    // Without daemon and master process, nginx stays the one process that spawn returns, so
    // killing it ends all of it.
    writeFileSync(
      join(folder, 'nginx.conf'),
      `daemon off; master_process off; pid ${folder}/pid; error_log ${folder}/error.log; events {}
      http {
        types { text/html html; text/css css; text/javascript js; image/svg+xml svg; application/json json; }
        ${temporary.map((name) => `${name}_temp_path ${folder}/${name};`).join(' ')}
        include site.conf;
      }`,
    )
    server = spawn(nginx, ['-c', join(folder, 'nginx.conf')], { stdio: 'inherit' })
    // Nginx isn't listening yet right after spawn, so the request is repeated until it gets
    // through. Following the redirect would hide the Location that is checked next.
    const redirect = await vi.waitFor(() => fetch(`http://localhost:${plainPort}/a?b`, { redirect: 'manual' }))
    expect(redirect.headers.get('Location')).toBe('https://localhost/a?b')
  })
  afterAll(async () => {
    server.kill()
    await once(server, 'exit')
    rmSync(folder, { recursive: true })
  })

  const open = async () => {
    const page = await app.open('version.json', { ignoreHTTPSErrors: true })
    await page.goto(origin)
    return page
  }

  test('somebody with as many rights as a token can hold signs in and talks', async () => {
    // The made-up rights have 38 characters each, 190,000 in all. The user's real ones are added,
    // as the token would otherwise lack what the chat needs.
    const { permissions } = claimsOf(app.tenant(), app.tenant().users.get('u4')!)
    const more = Array.from({ length: 5000 }, () => `M#${randomUUID()}`)
    await app.cause('token', { userId: 'u4', permissions: [...more, ...permissions] })
    const page = await open()
    await app.signIn(page)
    await page.goto(`${origin}/#/group/messages?groupId=g1`)
    await page.locator('.connected').waitFor({ state: 'attached' })
    await page.locator('[contenteditable=true]').fill('Is anybody there?')
    await page.keyboard.press('Enter')
    await expect.poll(() => messagesOf(app.tenant(), 'g1').at(-1)!.content).toContain('Is anybody there?')
    // The page sends nothing here: the message has to reach it through nginx from the backend.
    await app.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content: '<p>I am!</p>' })
    await page.locator('.zv-message', { hasText: 'I am!' }).waitFor()
  })

  test('browsers keep what never changes, and load it compressed', async () => {
    const page = await open()
    const script = await page.locator('script[type=module]').getAttribute('src')
    const headersOf = async (path: string) => (await page.request.get(origin + path)).headers()
    expect(await headersOf(script!)).toMatchObject({
      'cache-control': 'public, max-age=31536000, immutable',
      'content-encoding': 'gzip',
    })
    // The start page names the script, so browsers ask for it again, whereas the script may be
    // kept for 31,536,000 seconds, a year.
    const framing = { 'content-security-policy': "frame-ancestors 'self'" }
    expect(await headersOf('/')).toMatchObject({ 'cache-control': 'no-cache', ...framing })
    expect(await headersOf('/service/user/v1/u4')).toMatchObject({ 'cache-control': 'no-store' })
  })

  test('no log has what addresses hold', async () => {
    const page = await open()
    const path = '/service/image/v1/user/u4/avatar'
    await app.cause('lose', { match: `GET ${path}` })
    await expect(page.request.get(`${origin}${path}?X-AUTH-TOKEN=secret`)).rejects.toThrow('aborted')
    await page.request.get(`${origin}/feed/secret.ics`)
    const log = () => readFileSync(join(folder, 'tellimora.log'), 'utf8')
    // The request for the feed is the later one, so once its entry is there, that of the picture
    // can be checked without waiting.
    await expect.poll(log).toContain('"GET /feed/" 404')
    expect(log()).toContain(`"GET ${path}" 200`)
    expect(log() + readFileSync(join(folder, 'error.log'), 'utf8')).not.toContain('secret')
  })
})
