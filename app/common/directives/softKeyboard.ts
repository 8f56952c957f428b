export * from '../keyboard/softKeyboard'
