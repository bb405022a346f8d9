// The statistics as the service has them now: read when the page opens, on request, and when the user comes back to the app.
import { useCallback, useEffect, useState } from 'react';
import { abortError } from '../../../lib/coded-error';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { http } from '../../platform/http';
import { useApp } from '../shell/app-core';
import { readOwnFailureSummary, type FailureSummary } from './failure-summary';

const LIMIT_MS = 15_000;

type Reading = FailureSummary | 'loading' | 'expired' | 'unreadable';

export function useFailureSummary(baseUrl: string, token: string) {
  const refreshAvailableDevices = useApp((state) => state.refreshAvailableDevices);
  const [reading, setReading] = useState<Reading>('loading');
  const [round, setRound] = useState(0);
  const refresh = useCallback(() => {
    setReading('loading');
    setRound((last) => last + 1);
  }, []);

  useEffect(
    () =>
      appState.subscribe((state) => {
        if (state === 'active') refresh();
      }),
    [refresh],
  );

  useEffect(() => {
    const limit = new AbortController();
    let left = false;
    const cancelLimit = clock.schedule(() => {
      limit.abort(abortError('request_timeout'));
    }, LIMIT_MS);
    const show = (next: Reading) => {
      cancelLimit();
      if (!left) setReading(next);
    };
    refreshAvailableDevices().catch(() => undefined);
    readOwnFailureSummary(http, baseUrl, token, limit.signal).then(show, (error: unknown) => {
      show(error instanceof Error && error.message === 'session_expired' ? 'expired' : 'unreadable');
    });
    return () => {
      left = true;
      cancelLimit();
      limit.abort(abortError('request_aborted'));
    };
  }, [refreshAvailableDevices, baseUrl, token, round]);

  return { reading, refresh };
}
