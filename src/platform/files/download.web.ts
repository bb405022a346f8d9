import { files } from './index.web';

/** Hands one of the app's own files to the browser's downloads. */
export function downloadFile(uri: string, mimeType: string): void {
  const { size = 0 } = files.info(uri) ?? {};
  const address = URL.createObjectURL(new Blob([files.readBytes(uri, 0, size) as Uint8Array<ArrayBuffer>], { type: mimeType }));
  const link = document.createElement('a');
  link.href = address;
  link.download = decodeURIComponent(uri.slice(uri.lastIndexOf('/') + 1));
  link.click();
  setTimeout(() => {
    URL.revokeObjectURL(address);
  }, 60_000);
}
