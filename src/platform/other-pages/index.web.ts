import type { OtherPages } from './port';

/** They hear only what is told under the same name. */
export function openPages(name: string): OtherPages {
  const channel = new BroadcastChannel(name);
  return {
    tell(word) {
      channel.postMessage(word);
    },
    subscribe(listener) {
      const hear = ({ data }: MessageEvent<string>) => {
        listener(data);
      };
      channel.addEventListener('message', hear);
      return () => {
        channel.removeEventListener('message', hear);
      };
    },
  };
}

export const otherPages = openPages('orvo.mobile');
