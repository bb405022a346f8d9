import type { Clipboard } from './port';

export function createMemoryClipboard(): Clipboard & { readonly text: string } {
  let text = '';
  return {
    get text() {
      return text;
    },
    async setText(value) {
      text = value;
    },
  };
}
