import { downloadFile } from './download.web';
import type { ShareText } from './port';

/** Where the browser cannot share, the text becomes a file. */
export const shareText: ShareText = async (text, name) => {
  if ('share' in navigator) await navigator.share({ text });
  else await downloadFile({ name: `${name}.txt`, mimeType: 'text/plain', content: new TextEncoder().encode(text) });
};
