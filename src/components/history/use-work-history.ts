import { useEffect, useRef, useState } from 'react';
import { deviceCopy, type ConnectionCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import type { WorkHistory } from '../../features/control-plane/prompts/model/work-history';
import { useReach } from '../page-work/use-reach';
import { useOrvoStore, useCore } from '../shell/app-core';

/** What the phone has kept of the computer's sessions, and the way to more of it. Ends with its component. */
export function useWorkHistory(copy: ConnectionCopy['workHistory']) {
  const { store } = useCore();
  const isAway = useReach() === 'away';
  // Without a network the phone does not know what the computer does.
  const hasNetwork = useOrvoStore(({ networkType }) => networkType !== 'none');
  const offline = hasNetwork ? copy.offline : deviceCopy().banner.noNetwork.text;
  const [busy, setBusy] = useState(false);
  const [message, setMessage] = useState('');
  const [kept, setKept] = useState<WorkHistory | null>(null);
  /** The latest who reads: what an earlier one brings is dropped. */
  const reader = useRef<AbortController>(undefined);

  const { localError } = copy;
  useEffect(() => {
    const reading = new AbortController();
    reader.current = reading;
    store
      .getState()
      .loadWorkHistory()
      .then(
        (found) => {
          if (!reading.signal.aborted) setKept(found);
        },
        () => {
          if (!reading.signal.aborted) setMessage(localError);
        },
      );
    return () => reader.current?.abort();
  }, [store, localError]);

  const sync = async () => {
    reader.current?.abort();
    const { signal } = (reader.current = new AbortController());
    const isOver = () => signal.aborted;
    const { readWorkHistory, loadWorkHistory } = store.getState();
    setBusy(true);
    try {
      const { sessions, unavailable, more } = await readWorkHistory({}, signal);
      if (isOver()) return;
      const found = await loadWorkHistory();
      if (isOver()) return;
      setKept(found);
      setMessage(copy.result(sessions.length, unavailable.length, more));
    } catch (error) {
      const isOnline = store.getState().connectionState === 'connected';
      if (!isOver()) setMessage(isOnline ? failureText(error, copy.failure) : offline);
    }
    if (!isOver()) setBusy(false);
  };
  return { busy, message: isAway ? offline : message, kept, sync };
}
