/*
 * Opens a WebSocket with headers and reduces its events to messages and a single end. The isOver
 * flag, shared by all handlers, silences everything after the first error, close event or close()
 * call.
 */
import type { LinkSockets } from './port';

/** The system's takes headers, too. */
type Open = new (url: string, protocols: undefined, options: { readonly headers: Readonly<Record<string, string>> }) => WebSocket;

export const linkSockets: LinkSockets = {
  open(url, headers, { message, ended }) {
    const socket = new (WebSocket as unknown as Open)(url, undefined, { headers });
    let isOver = false;
    const end = (reason: string) => {
      if (isOver) return;
      isOver = true;
      ended(reason);
    };
    socket.onmessage = ({ data }: { readonly data?: unknown }) => {
      if (isOver) return;
      // Binary frames are read as UTF-8 text; other kinds of data are dropped.
      if (typeof data === 'string') message(data);
      else if (data instanceof ArrayBuffer) message(new TextDecoder().decode(new Uint8Array(data)));
    };
    socket.onerror = () => {
      end('socket_error');
    };
    socket.onclose = ({ reason = '' }: { readonly reason?: string | undefined }) => {
      end(reason === '' ? 'socket_closed' : reason);
    };
    return {
      send(text) {
        socket.send(text);
      },
      close(reason) {
        // Set before closing, so that the close event which follows does not reach ended.
        isOver = true;
        socket.close(1000, reason);
      },
    };
  },
};
