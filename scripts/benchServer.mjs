// The server's own part of the benchmark: a message among a thousand people who have written much before.
import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import Database from 'libsql'

const PEOPLE = 1000
const MESSAGES = 50_000
const PASSWORD = 'Bench-password-1'

/** Starts the built server as `npm start` does, and waits for its address. */
export async function startServer(settings) {
  const started = performance.now()
  // Port 0 lets the system choose a free one, which is why the address is read from the output.
  // The settings come last and win over the environment.
  const env = { ...process.env, PORT: '0', ...settings }
  const server = spawn(process.execPath, ['dist-backend/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = new Promise((done) => server.once('exit', done))
  const address = await new Promise((resolve, reject) => {
    let output = ''
    server.stdout.on('data', (data) => {
      output += data
      const found = /http:\/\/localhost:\d+/.exec(output)
      if (found) resolve(found[0])
    })
    // Has no effect once the address is found. Before that, it ends the wait with what the server
    // has printed.
    void ended.then(() => reject(new Error(`The server ended: ${output}`)))
  })
  // kill() gives false if the process has already ended, and stop() then has nothing to wait for.
  // Otherwise it resolves at the exit.
  return { address, id: server.pid, time: performance.now() - started, stop: () => server.kill() && ended }
}

async function start(data) {
  const server = await startServer({ DATA: data, DEMO_PASSWORD: PASSWORD, DEMO_USERS: String(PEOPLE) })
  const { address } = server
  let token
  async function post(path, body) {
    const headers = { 'Content-Type': 'application/json', 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': token ?? '' }
    const answer = await fetch(`${address}/service/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
    if (!answer.ok) throw new Error(`${path}: ${answer.status}`)
    // An answer without a new token leaves the last one in use.
    token = answer.headers.get('X-AUTH-TOKEN') ?? token
    return answer.status === 204 ? undefined : answer.json()
  }
  await post('authentication/v1/login', { username: 'mara@demo.example', password: PASSWORD })
  return { ...server, post }
}

/** Written by hand: to send them all would take minutes. */
function storeMessages(data, groupId) {
  const file = readdirSync(data).find((name) => name.endsWith('.sqlite'))
  const database = new Database(join(data, file))
  // Taken from a record that is already there: without an earlier message to the group, get()
  // finds no row and this line throws.
  const { path } = database.prepare(`SELECT path FROM records WHERE path LIKE '%/messages/${groupId}#%'`).get()
  const add = database.prepare(`INSERT INTO records (path, value) VALUES (?, ?)`)
  // One transaction means one commit for all 50,000 rows instead of one for each. The brackets at
  // its end run it.
  database.transaction(() => {
    for (let n = 0; n < MESSAGES; n++) {
      const message = { id: `b${n}`, userId: `u${(n % PEOPLE) + 1}`, content: `<p>Message number ${n} of many.</p>` }
      const kind = { messageType: 'TEXT', systemMessage: false, creationDate: n + 1 }
      add.run(`${path}/b${n}`, JSON.stringify({ ...message, ...kind }))
    }
  })()
  database.close()
}

/** What the process has used so far, in milliseconds and bytes; only Linux tells. */
function usedBy(id) {
  if (process.platform !== 'linux') return { processor: NaN, disk: NaN }
  // The program's name may contain spaces, so counting starts behind its bracket. There, 11 and 12
  // are the processor time of the program and of the system for it, in ticks of 10 ms: 12 and 3
  // ticks give 150 ms.
  const times = readFileSync(`/proc/${id}/stat`, 'utf8').split(') ')[1].split(' ')
  const disk = Number(/write_bytes: (\d+)/.exec(readFileSync(`/proc/${id}/io`, 'utf8'))[1])
  return { processor: (Number(times[11]) + Number(times[12])) * 10, disk }
}

export async function benchServer(report) {
  const data = mkdtempSync(join(tmpdir(), 'tellimora-bench-'))
  // Replaced after the restart: send and the finally block read the variable anew, and so reach
  // the current server.
  let server = await start(data)
  try {
    const userIds = Array.from({ length: PEOPLE }, (_, index) => `u${index + 1}`)
    const roles = { ownerRestriction: { userIds: ['u1'] }, readerRestriction: { userIds } }
    const { id } = await server.post('group/v1', { name: 'All', ...roles })
    let cmId = 0
    const send = async () => {
      const started = performance.now()
      const message = { userId: 'u1', content: `<p>Hello ${++cmId}</p>`, cmId, systemMessage: false }
      await server.post(`message/v1/group/${id}`, message)
      return performance.now() - started
    }
    // Gives storeMessages the record it needs. The server then has to end before its database is
    // written to by hand.
    await send()
    await server.stop()
    storeMessages(data, id)
    server = await start(data)
    report('Start of the server, 50,000 messages', server.time, 'ms', 2000)

    for (let run = 0; run < 100; run++) await send()
    const before = usedBy(server.id)
    const alone = []
    for (let run = 0; run < 200; run++) alone.push(await send())
    const after = usedBy(server.id)
    report('A message to 1,000 people', alone.sort((a, b) => a - b)[100], 'ms', 20)
    report('… processor', (after.processor - before.processor) / 200, 'ms', 10)
    report('… written to the disk', (after.disk - before.disk) / 200 / 1024, 'KB', 50)

    const together = []
    // Twenty rounds, each begun when the one before is answered, give 400 times. Index 200 is the
    // middle, and above 380 only 19 slower ones are left.
    for (let run = 0; run < 20; run++) together.push(...(await Promise.all(Array.from({ length: 20 }, send))))
    together.sort((a, b) => a - b)
    report('20 messages at once, half of them', together[200], 'ms', 20)
    report('… nearly all', together[380], 'ms', 50)
  } finally {
    await server.stop()
    // Only after the exit, when the server no longer writes here.
    rmSync(data, { recursive: true })
  }
}
