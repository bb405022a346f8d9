// In the browser the page stands in a frame of its own site, within the loader of public/~site.
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { clock } from '../clock';
import { loaderOf, ownStores } from '../sites/visit-loader.web';
import type { WebPage as Page } from './port';

interface Told {
  readonly site?: unknown;
  readonly text?: unknown;
}

/** What is not here would let a page take the whole app away, or open others beside it. */
const ALLOWED = 'allow-scripts allow-same-origin allow-forms allow-downloads';

/**
 * Browsers let every frame take the focus, also one that nobody sees, and with it what is being typed. Such a page is away until it is in
 * front again.
 */
function useThief(frame: RefObject<HTMLIFrameElement | null>, isInFront: boolean): boolean {
  const [isThief, setThief] = useState(false);
  useEffect(() => {
    if (isInFront) return;
    frame.current?.blur();
    const guard = ({ target }: FocusEvent) => {
      clock.schedule(() => {
        if (frame.current === null || document.activeElement !== frame.current) return;
        setThief(true);
        if (target instanceof HTMLElement) target.focus();
      }, 0);
    };
    document.addEventListener('focusout', guard);
    return () => {
      document.removeEventListener('focusout', guard);
      setThief(false);
    };
  }, [frame, isInFront]);
  return isThief;
}

export const WebPage: Page = ({ origin, path, isInFront, plays = false, onPage, onMessage }) => {
  const frame = useRef<HTMLIFrameElement>(null);
  const isThief = useThief(frame, isInFront);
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
    };
  }, [origin]);
  if (isThief) return null;
  return (
    <iframe
      ref={frame}
      src={`${loaderOf(origin)}#${path}`}
      sandbox={ALLOWED}
      {...ownStores}
      {...(plays && { allow: 'autoplay; fullscreen' })}
      style={{ flex: 1, border: 0, width: '100%', height: '100%' }}
    />
  );
};
