// In the browser the page stands in a frame of its own site, within the loader of public/~site.
import { useEffect, useEffectEvent, useRef } from 'react';
import { clock } from '../clock';
import type { WebPage as Page } from './port';

const LEAVE_MS = 5000;
const loaderOf = (origin: string) => `${origin}/~site/index.html`;

/** Each site has registered a worker under its name, and the name is never used again. */
function endWorker(origin: string): void {
  const frame = document.createElement('iframe');
  const stop = clock.schedule(end, LEAVE_MS);
  function end() {
    stop();
    removeEventListener('message', hear);
    frame.remove();
  }
  function hear({ source }: MessageEvent) {
    if (source === frame.contentWindow) end();
  }
  addEventListener('message', hear);
  frame.hidden = true;
  frame.src = `${loaderOf(origin)}?leave`;
  document.body.append(frame);
}

interface Told {
  readonly site?: unknown;
  readonly text?: unknown;
}

export const WebPage: Page = ({ origin, path, onPage, onMessage }) => {
  const frame = useRef<HTMLIFrameElement>(null);
  const tellPage = useEffectEvent(onPage);
  const tellMessage = useEffectEvent(onMessage);
  useEffect(() => {
    const hear = ({ data, source }: MessageEvent<Told | null>) => {
      if (source === frame.current?.contentWindow && data?.site === 'page' && typeof data.text === 'string') tellMessage(data.text);
    };
    addEventListener('message', hear);
    tellPage({
      run(script) {
        frame.current?.contentWindow?.postMessage({ run: script }, origin);
      },
    });
    return () => {
      removeEventListener('message', hear);
      tellPage(null);
      endWorker(origin);
    };
  }, [origin]);
  return <iframe ref={frame} src={`${loaderOf(origin)}#${path}`} style={{ flex: 1, border: 0, width: '100%', height: '100%' }} />;
};
