import { lazy, type ComponentType } from 'react';
import { clock } from '../../platform/clock';

const PAUSE_MS = 2000;

/** A part of a page whose script comes when it is drawn. Without a network it is waited for: a failure would take all pages away. */
export const lazyPart = <Props>(read: () => Promise<{ readonly default: ComponentType<Props> }>) =>
  lazy(async () => {
    for (;;) {
      try {
        return await read();
      } catch {
        await new Promise<void>((resolve) => void clock.schedule(resolve, PAUSE_MS));
      }
    }
  });
