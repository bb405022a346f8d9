import { abortReason } from '../../../lib/coded-error';
import { http } from '../http';
import { largeFiles } from '../large-files/index.web';
import { fetchRange } from './fetch-range';
import type { FileTransfers } from './port';

export const fileTransfers: FileTransfers = {
  fetch: fetchRange(http, largeFiles),
  async cut({ uri, offset, length }) {
    const part = (await largeFiles.blob(uri)).slice(offset, offset + length);
    return {
      // The older way of the browser: the newer one does not say how far it is.
      send: (url, { method = 'POST', headers, signal, onSent }) =>
        new Promise((resolve, reject) => {
          const request = new XMLHttpRequest();
          const stop = () => {
            request.abort();
            reject(abortReason(signal));
          };
          if (signal?.aborted === true) {
            reject(abortReason(signal));
            return;
          }
          signal?.addEventListener('abort', stop, { once: true });
          request.open(method, url);
          for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
          request.upload.onprogress = ({ loaded }) => onSent?.(loaded);
          request.onerror = () => {
            reject(new TypeError('network_failed'));
          };
          request.onload = () => {
            resolve({ status: request.status, text: request.responseText });
          };
          request.onloadend = () => signal?.removeEventListener('abort', stop);
          request.send(part);
        }),
      discard: () => Promise.resolve(),
    };
  },
};
