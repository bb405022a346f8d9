import { codedError } from '../../../lib/coded-error';
import type { Links } from './port';

/** What a phone would hand on. An address with a script in it would run in the app's own name. */
const opens = (url: string) => /^(https?|mailto|tel|sms):/i.test(url);

export const links: Links = {
  async open(url) {
    if (!opens(url)) throw codedError('link_refused');
    window.open(url, '_blank', 'noopener');
  },
};
