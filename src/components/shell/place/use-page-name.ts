import { createContext, useContext, useEffect, useId } from 'react';
import { tellPage } from './tell-page';

/** Whether the place around is the one that its user is in. */
export const IsInFront = createContext(false);

/** Of the page in front, and of what has opened within or above it, the latest last. */
const names = new Map<string, string>();

function tell(): void {
  const front = [...names].at(-1);
  if (front !== undefined) tellPage(...front);
}

/** What the calling page is called. Its user hears that when it opens, and when it is in front again. */
export function usePageName(name: string): void {
  const id = useId();
  const isInFront = useContext(IsInFront);
  useEffect(() => {
    if (!isInFront || name === '') return;
    names.set(id, name);
    tell();
  }, [id, name, isInFront]);
  useEffect(
    () => () => {
      if (names.delete(id)) tell();
    },
    [id, isInFront],
  );
}
