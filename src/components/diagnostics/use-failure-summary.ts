// The statistics as the service has them now: read when the page opens, on request, and when the user comes back to the app.
import { useEffect, useEffectEvent } from 'react';
import { RequestBudget } from '../../../lib/request-budget';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { http } from '../../platform/http';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { readOwnFailureSummary, type FailureSummary } from './failure-summary';

const LIMIT_MS = 15_000;

type Statistics = FailureSummary | 'loading' | 'expired' | 'unreadable';

export function useFailureSummary(baseUrl: string, token: string): { readonly reading: Statistics; readonly refresh: () => void } {
  const refreshAvailableDevices = useOrvoStore((state) => state.refreshAvailableDevices);
  const { data, error, loading, again } = useRead(async (signal) => {
    refreshAvailableDevices().catch(() => undefined);
    const budget = new RequestBudget(clock, LIMIT_MS, [signal]);
    try {
      return await budget.run(() => readOwnFailureSummary(http, baseUrl, token, budget.signal));
    } finally {
      budget.dispose();
    }
  }, true);
  const refresh = useEffectEvent(() => void again());
  useEffect(
    () =>
      appState.subscribe((state) => {
        if (state === 'active') refresh();
      }),
    [],
  );
  const failure = error instanceof Error && error.message === 'session_expired' ? 'expired' : 'unreadable';
  return { reading: loading ? 'loading' : error === null && data !== null ? data : failure, refresh: () => void again() };
}
