import { largeFiles } from '../large-files/index.web';
import type { HandedFile } from './port';

/** Hands a file to the browser's downloads. */
export async function downloadFile({ name, mimeType, content }: HandedFile): Promise<void> {
  const whole = typeof content === 'string' ? await largeFiles.blob(content) : new Blob([content as Uint8Array<ArrayBuffer>]);
  const address = URL.createObjectURL(whole.slice(0, undefined, mimeType));
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
  setTimeout(() => {
    URL.revokeObjectURL(address);
  }, 60_000);
}
