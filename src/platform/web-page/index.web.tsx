// In the browser the page stands in a frame of its own site, within the loader of public/~site.
import { useEffect, useEffectEvent, useRef } from 'react';
import { loaderOf, visitLoader } from '../sites/visit-loader.web';
import type { WebPage as Page } from './port';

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
      // Each site has registered a worker under its name, and the name is never used again.
      visitLoader(origin, 'leave');
    };
  }, [origin]);
  return <iframe ref={frame} src={`${loaderOf(origin)}#${path}`} style={{ flex: 1, border: 0, width: '100%', height: '100%' }} />;
};
