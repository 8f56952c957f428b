import { h } from 'vue'

/** A choice in the text of a popup, beside its answers. */
export const tickBox = (text: string, isOn: boolean, turn: (isOn: boolean) => void) =>
  h('label', { class: 'zv-popup__tick zv-line' }, [
    h('input', {
      type: 'checkbox',
      checked: isOn,
      onChange: ({ target }: Event) => turn((target as HTMLInputElement).checked),
    }),
    text,
  ])
