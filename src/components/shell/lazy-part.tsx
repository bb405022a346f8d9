import { type ComponentType, useLayoutEffect, useState } from 'react';
import { wait } from '../../../lib/clock';
import { clock } from '../../platform/clock';
import { reloadApp } from '../../platform/reload';
import { isReplaced } from '../../platform/reload/is-replaced';

const PAUSE_MS = 2000;

const nothing = () => null;

/**
 * A part of a page whose script comes when it is drawn, or ahead of that with `load`: then it is drawn at once, and else as soon as it is
 * there, while React's own way to wait would take a third of a second. Without a network it is waited for. `Meanwhile` keeps its room.
 */
export function lazyPart<Props extends object>(
  read: () => Promise<{ readonly default: ComponentType<Props> }>,
  Meanwhile: ComponentType<Props> = nothing,
) {
  let part: ComponentType<Props> | undefined;
  const load = async () => (part ??= (await read()).default);

  function LazyPart(props: Props) {
    const [Part, show] = useState(() => part);
    useLayoutEffect(() => {
      if (Part !== undefined) return undefined;
      let isOver = false;
      const loadAtLast = async () => {
        while (!isOver) {
          try {
            const loaded = await load();
            show(() => loaded);
            return;
          } catch {
            if (await isReplaced()) reloadApp();
            await wait(clock, PAUSE_MS);
          }
        }
      };
      void loadAtLast();
      return () => {
        isOver = true;
      };
    }, [Part]);
    return Part === undefined ? <Meanwhile {...props} /> : <Part {...props} />;
  }
  return Object.assign(LazyPart, { load });
}
