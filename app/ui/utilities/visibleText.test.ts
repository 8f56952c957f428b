import { expect, test } from 'vitest'
import { visibleText } from './visibleText'

test.each([
  [' \u00A0\u200B\u00AD', ''],
  ['\u3164\uFFA0\u115F', ''], // letters that leave their place empty
  ['\u2800', ''],
  ['Li Bó', 'LiBó'],
  ['李', '李'],
  ['🙂', '🙂'],
])('%j', (text, seen) => expect(visibleText(text)).toBe(seen))
