/*
 * Signs a demo user in to the app on this machine, opens the given link and takes pictures of it,
 * for a look by hand. Each further argument is a piece of JavaScript that can use the page as p,
 * and is followed by a picture: out-1.png, out-2.png. Without any there is one, out.png. A step
 * that fails is logged, and the next one runs.
 */
import { chromium } from 'playwright-core'
const [,, link, out, user='mara', size='1440x900', dark='', ...steps] = process.argv
const [width,height]=size.split('x').map(Number)
const b = await chromium.launch({executablePath:'/usr/bin/chromium'})
/**
 * A size of 390x844 gives a phone with touch, 1440x900 a desktop.
 */
const phone = width<600
const c = await b.newContext({viewport:{width,height}, locale:'en', colorScheme: dark?'dark':'light', hasTouch:phone, isMobile:phone, geolocation:{latitude:51.5,longitude:9.9}, permissions:['geolocation']})
const p = await c.newPage()
p.on('pageerror',e=>console.log('ERR',e.stack)); p.on('console',m=>['error','warning'].includes(m.type())&&console.log(m.text()))
await p.goto('http://localhost:4128/')
await p.waitForURL(/#\/(switch|start)/)
await p.getByRole('button',{name:'Use your own password'}).click()
await p.getByRole('button',{name:'Log in'}).click()
await p.locator('input[name=username]').fill(user+'@demo.example')
await p.locator('input[name=password]').fill('Sunny-Harbour-7')
await p.locator('input[name=password]').press('Enter')
await p.waitForURL(/#\/dashboard/)
await p.waitForTimeout(1000)
await p.evaluate(l=>{location.hash=l}, link)
await p.waitForTimeout(1500)
let n=0
for (const s of steps) { try { await eval('(async()=>{'+s+'})()') } catch(e){console.log('STEP',s,String(e).slice(0,600))} await p.waitForTimeout(600); await p.screenshot({path:`${out}-${++n}.png`}) }
if(!steps.length) await p.screenshot({path:`${out}.png`})
await b.close()
