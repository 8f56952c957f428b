/*
 * Checks parseUserAgent with sample texts whose browser, system or device type is easily mistaken,
 * since many of them also name other products.
 */
import { expect, test } from 'vitest'
import { parseUserAgent } from './platformDetection'

const mac = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)'

// Each row holds text, touch points, browser, system and device type. The first two differ only in
// touch points: 0 means a Mac, 5 an iPad.
test.each([
  [`${mac} Version/17.4 Safari/605.1.15`, 0, 'Safari', 'macOS', undefined],
  [`${mac} Version/17.4 Safari/605.1.15`, 5, 'Safari', 'iOS', 'tablet'],
  [`${mac} Chrome/150.0.0.0 Safari/537.36 Edg/150.0.0.0`, 0, 'Edge', 'macOS', undefined],
  [
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605 (KHTML, like Gecko) Version/17.4 Mobile/15E Safari/604',
    5,
    'Safari',
    'iOS',
    'mobile',
  ],
  [
    'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537 Chrome/150.0 Mobile Safari/537',
    5,
    'Chrome',
    'Android',
    'mobile',
  ],
  [
    'Mozilla/5.0 (Linux; Android 14; SM-X710) AppleWebKit/537 Chrome/150.0 Safari/537',
    5,
    'Chrome',
    'Android',
    'tablet',
  ],
  [
    'Mozilla/5.0 (SMART-TV; Linux; Tizen 7.0) AppleWebKit/537 Version/7.0 TV Safari/537',
    0,
    'Safari',
    'Linux',
    'smarttv',
  ],
  ['Mozilla/5.0 (Windows NT 10.0; WOW64; Trident/7.0; rv:11.0) like Gecko', 0, 'IE', 'Windows', undefined],
])('reads %s', (text, touchPoints, browser, os, type) => {
  const agent = parseUserAgent(text, touchPoints)
  // Only names and type are compared, not version numbers. An undefined type is the expected
  // result for a desktop computer.
  expect([agent.browser?.name, agent.os?.name, agent.device?.type]).toEqual([browser, os, type])
})
