import { useEffect, useState, useSyncExternalStore } from 'react';
import { createPressing } from './pressing';

/** `busy` names what a button has begun. It ends with the part that holds the button. */
export function usePress<Name extends string>() {
  const [{ press, drop, busy, subscribe }] = useState(createPressing<Name>);
  useEffect(() => drop, [drop]);
  return { busy: useSyncExternalStore(subscribe, busy), press, drop };
}
