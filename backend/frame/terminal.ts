import { inspect } from 'node:util'

/** What people have written can hold signs by which a terminal hides, changes or sends something. */
export const forTerminal = (text: string) => text.replace(/[\p{Cc}\p{Cf}]/gu, '\uFFFD')

/** The same for an error, whose lines stay. */
export const errorForTerminal = (error: unknown) => inspect(error).split('\n').map(forTerminal).join('\n')
