/** What editors, the emoji picker and the screens around them tell each other. */
declare module '@/shell/events' {
  interface AppEvents {
    'rich-text-editor-clicked': undefined
    /** There is no editor on this device: screens offer a plain field. */
    'rich-text-editor-not-initialized': undefined
    'focus-rich-text-editor': undefined
    'area-outside-editor-clicked': undefined
    'emoji-selected': { emoji: string; emojiButtonElementId: string }
  }
}
export {}
