import type { OtherPages } from './port';

const channel = new BroadcastChannel('orvo.mobile');

export const otherPages: OtherPages = {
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
