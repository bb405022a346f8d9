// In the browser the page stands in a frame of its own site, within the loader of public/~site.
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { fieldsOf, textOr } from '../../../lib/json';
import { clock } from '../clock';
import { showPage } from '../sites/frames.web';
import { PAGE_FLOOD } from './intake';
import type { WebPage as Page } from './port';

/** A loader speaks as soon as it is there. */
const SILENCE_MS = 500;

/**
 * So much of what a page says may be under way: each message spends a permit, and a new one comes when it has been heard. Whoever does not
 * wait for that floods the browser, which passes the messages on: then no tap and no other page has its turn, however quickly the app reads.
 */
const MOST_UNDER_WAY = 32;

/** Messages without a permit, within a second: a loader has little to say for itself, and past it a page has nobody to talk to. */
const MOST_STRAYS = 64;

/** Whether the page, or a frame within it, has posted this. Of one that has gone since, at most the origin is known. */
function isFrom(site: string, { contentWindow }: HTMLIFrameElement, { source, origin }: MessageEvent): boolean {
  if (source === null) return origin === site;
  // A frame that is just going has no parent any more.
  let place = source as Window | null;
  while (place !== null && place !== contentWindow && place !== place.parent) place = place.parent as Window | null;
  return place !== null && place === contentWindow;
}

/**
 * Browsers let every frame take the focus, even one that nobody sees, and with it what is being typed. A page that does so is taken away
 * until it is in front again.
 */
function useThief(place: RefObject<HTMLElement | null>, isInFront: boolean): boolean {
  const [isThief, setThief] = useState(false);
  useEffect(() => {
    if (isInFront) return;
    place.current?.querySelector('iframe')?.blur();
    const guard = ({ target }: FocusEvent) => {
      clock.schedule(() => {
        if (place.current?.contains(document.activeElement) !== true) return;
        setThief(true);
        if (target instanceof HTMLElement) target.focus();
      }, 0);
    };
    document.addEventListener('focusout', guard);
    return () => {
      document.removeEventListener('focusout', guard);
      setThief(false);
    };
  }, [place, isInFront]);
  return isThief;
}

export const WebPage: Page = ({ origin, path, name, isInFront, plays = false, onPage, onMessage, onFailure }) => {
  const place = useRef<HTMLDivElement>(null);
  const isThief = useThief(place, isInFront);
  const nameNow = useEffectEvent(() => name);
  const tellPage = useEffectEvent(onPage);
  const tellMessage = useEffectEvent(onMessage);
  const tellFailure = useEffectEvent(onFailure);
  useLayoutEffect(() => {
    if (isThief || place.current === null) return;
    const first = Array.from({ length: MOST_UNDER_WAY }, () => crypto.randomUUID());
    const permits = new Set<unknown>(first);
    const frame = showPage(place.current, origin, path, plays ? 'autoplay; fullscreen' : '', first);
    frame.title = nameNow();
    let isThere = false;
    let stopWaiting = () => undefined as void;
    let strays = 0;
    const hear = (event: MessageEvent<unknown>) => {
      const isLoader = event.source === frame.contentWindow;
      if (!isLoader && !isFrom(origin, frame, event)) return;
      // What is posted past the loader is nobody's to read, and may take long to unpack.
      const { site, text, permit } = isLoader ? fieldsOf(event.data) : {};
      if (permits.delete(permit)) {
        const next = crypto.randomUUID();
        permits.add(next);
        frame.contentWindow?.postMessage({ permits: [next] }, origin);
        tellMessage(textOr(text, ''));
        return;
      }
      if (strays++ === 0)
        clock.schedule(() => {
          strays = 0;
        }, 1000);
      if (site === 'flood' || strays > MOST_STRAYS) tellFailure(undefined, PAGE_FLOOD);
      if (!isLoader) return;
      isThere = true;
      if (site === 'here') frame.contentWindow?.postMessage({ permits: [...permits] }, origin);
    };
    addEventListener('message', hear);
    // Where the loader did not come, for want of a network, the browser has loaded a page of its own.
    frame.onload = () => {
      stopWaiting = clock.schedule(() => {
        if (!isThere) tellFailure(undefined, 'network');
      }, SILENCE_MS);
    };
    tellPage({
      run(script) {
        frame.contentWindow?.postMessage({ run: script }, origin);
      },
    });
    return () => {
      stopWaiting();
      removeEventListener('message', hear);
      tellPage(null);
      frame.remove();
    };
  }, [isThief, origin, path, plays]);
  return <div ref={place} style={{ flex: 1, display: 'flex' }} />;
};
