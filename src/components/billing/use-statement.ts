// The statement as far as it was read. Each visit begins anew; a newer beginning outruns everything that was asked for before.
import { useFocusEffect } from 'expo-router';
import { useCallback, useRef, useState } from 'react';
import { useApp, useCore } from '../shell/app-core';
import { failureWords } from './failure-words';
import { mergeStatementPage, type MergedStatement, type StatementPage } from './statement-view';
import { statementTexts as texts } from './texts';

const PAGE_SIZE = 50;

interface Statement {
  /** Null before the first page is there. */
  readonly read: MergedStatement | null;
  readonly loadingMore: boolean;
  readonly error: string | null;
  reload(): void;
  loadMore(): void;
}

export function useStatement(): Statement {
  const { accountClient } = useCore();
  const token = useApp((state) => state.accountAccessToken);
  const baseUrl = useApp((state) => state.runtimeConfig.accountBaseUrl);
  const [read, setRead] = useState<MergedStatement | null>(null);
  const [loadingMore, setLoadingMore] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const work = useRef({ generation: 0, inFlight: false, isEmpty: true });

  const ask = useCallback(
    async (generation: number, cursor: string | undefined, merge: (page: StatementPage) => MergedStatement) => {
      const isCurrent = () => generation === work.current.generation;
      setError(null);
      try {
        const page = await accountClient().getBillingStatement(baseUrl, token ?? '', { limit: PAGE_SIZE, cursor });
        if (!isCurrent()) return;
        work.current.isEmpty = false;
        setRead(merge(page));
      } catch (failure) {
        if (!isCurrent()) return;
        setError(failureWords(failure, texts.failed, work.current.isEmpty));
      }
    },
    [accountClient, baseUrl, token],
  );

  const reload = useCallback(() => {
    if (!token || baseUrl === '') return;
    void ask(++work.current.generation, undefined, (page) => mergeStatementPage([], page));
  }, [ask, baseUrl, token]);

  useFocusEffect(reload);

  return {
    read,
    loadingMore,
    error,
    reload,
    loadMore() {
      if (!token || baseUrl === '' || work.current.inFlight || read?.hasMore !== true || read.nextCursor === '') return;
      work.current.inFlight = true;
      setLoadingMore(true);
      void ask(work.current.generation, read.nextCursor, (page) => mergeStatementPage(read.items, page)).finally(() => {
        work.current.inFlight = false;
        setLoadingMore(false);
      });
    },
  };
}
