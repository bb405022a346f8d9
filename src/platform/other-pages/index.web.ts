import type { OtherPages } from './port';

/** They hear only what is told under the same name. */
export function openPages(name: string): OtherPages {
  const channel = new BroadcastChannel(name);
  /** The last word that came while nobody here listened yet: a page can take long to load. */
  let missed: string | undefined;
  const note = ({ data }: MessageEvent<string>) => {
    missed = data;
  };
  channel.addEventListener('message', note);
  return {
    tell(word) {
      channel.postMessage(word);
    },
    subscribe(listener) {
      const hear = ({ data }: MessageEvent<string>) => {
        listener(data);
      };
      channel.addEventListener('message', hear);
      channel.removeEventListener('message', note);
      if (missed !== undefined) listener(missed);
      missed = undefined;
      return () => {
        channel.removeEventListener('message', hear);
      };
    },
  };
}

export const otherPages = openPages('orvo.mobile');
