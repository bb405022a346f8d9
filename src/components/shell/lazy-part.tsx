import { lazy, useState, type ComponentType } from 'react';
import { clock } from '../../platform/clock';
import { reloadApp } from '../../platform/reload';
import { isReplaced } from '../../platform/reload/is-replaced';

const PAUSE_MS = 2000;

/**
 * A part of a page whose script comes when it is drawn, or ahead of that with `load`: then it is drawn at once, while React's own way to
 * wait would take a third of a second. Without a network it is waited for: a failure would take all pages away.
 */
export function lazyPart<Props extends object>(read: () => Promise<{ readonly default: ComponentType<Props> }>) {
  let part: ComponentType<Props> | undefined;
  const load = async () => (part ??= (await read()).default);
  const Late = lazy(async () => {
    for (;;) {
      try {
        return { default: await load() };
      } catch {
        if (await isReplaced()) reloadApp();
        await new Promise<void>((resolve) => void clock.schedule(resolve, PAUSE_MS));
      }
    }
  });

  function LazyPart(props: Props) {
    const [Part] = useState<ComponentType<Props>>(() => part ?? Late);
    return <Part {...props} />;
  }
  return Object.assign(LazyPart, { load });
}
