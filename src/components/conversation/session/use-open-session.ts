import { useIsFocused, useNavigation } from 'expo-router';
import { useEffect, useState } from 'react';
import { useOrvoStore, useCore } from '../../shell/app-core';
import { createFocusedSessionLease } from './focused-session-lease';

/**
 * Opens a session for as long as the calling page is in front. First it shows the saved copy and what was not sent, then it reads the
 * session from the computer, and again whenever the line of events has begun anew. With `quiet` the saved copy is enough, unless it is out
 * of date. Answers whether the saved copy had its chance to show, whether the session had, and whether it is live. Another session is
 * another component.
 */
export function useOpenSession(id: string, quiet: boolean) {
  const { store } = useCore();
  const navigation = useNavigation();
  const focused = useIsFocused();
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  const line = useOrvoStore((state) => state.realtimeSyncNonce);
  const prime = useOrvoStore((state) => state.primeSessionFromCache);
  const showUnsent = useOrvoStore((state) => state.reinjectOutbox);
  const refresh = useOrvoStore((state) => state.refreshConversation);
  const isEmpty = useOrvoStore((state) => state.activeSessionId === id && state.activeSessionRows.length === 0);
  const [live, setLive] = useState(!quiet);
  /** Who has told of it last: the phone's own copy, or the computer. */
  const [teller, setTeller] = useState<'copy' | 'computer' | null>(null);
  /** The line that was open when the session was last read; null before that. */
  const [readOn, setReadOn] = useState<number | null>(null);
  const isRead = readOn !== null;
  const reads = connected && live;
  if (!live && teller !== null && isEmpty) setLive(true);

  useEffect(() => {
    if (!focused) return undefined;
    return createFocusedSessionLease(store, { sessionId: id, cacheOnly: !live, isFocused: navigation.isFocused }).dispose;
  }, [store, navigation, id, live, focused]);

  useEffect(() => {
    if (!focused || isRead) return undefined;
    let isCurrent = true;
    const settle = () => {
      if (isCurrent && !reads) setTeller('copy');
    };
    void showUnsent(id);
    void prime(id).then(settle, settle);
    return () => {
      isCurrent = false;
    };
  }, [id, focused, reads, isRead, prime, showUnsent]);

  useEffect(() => {
    if (!focused || !reads || readOn === line) return undefined;
    let isCurrent = true;
    void refresh(id).then((published) => {
      if (!isCurrent) return;
      setTeller('computer');
      if (published) setReadOn(line);
    });
    return () => {
      isCurrent = false;
    };
  }, [id, focused, reads, line, readOn, refresh]);
  return { copied: teller !== null, settled: teller === 'computer' || (teller === 'copy' && !reads), live };
}
