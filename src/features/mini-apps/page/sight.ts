// An app that is left goes on, and the browser takes its page for seen. The phone knows better, and the page learns it by the web's own
// means: then it keeps what is not kept yet, and its music rests.
import { noteSight } from './stay';

export function startSight(): void {
  let isBehind = false;
  const { prototype } = Document;
  const isAway = Object.getOwnPropertyDescriptor(prototype, 'hidden')?.get;
  const isHidden = () => isBehind || isAway?.call(document) === true;
  Object.defineProperties(document, {
    hidden: { configurable: true, get: isHidden },
    visibilityState: { configurable: true, get: () => (isHidden() ? 'hidden' : 'visible') },
  });
  Object.assign(window, {
    __orvoSeen(isSeen: boolean) {
      noteSight(isSeen);
      if (isBehind === !isSeen) return;
      isBehind = !isSeen;
      document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
    },
  });
}
