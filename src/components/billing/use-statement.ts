// The statement as far as it was read. Each visit begins anew.
import { useIsFocused } from 'expo-router';
import { failureText } from '../../features/control-plane/core/failure-text';
import { useKeptRead } from '../page-work/use-kept-read';
import { usePages } from '../page-work/use-pages';
import { useOrvoStore } from '../shell/app-core';
import { mergeStatementPage, type MergedStatement, type StatementEntry } from './statement-view';
import { statementTexts as texts } from './texts';

const PAGE_SIZE = 50;

interface Statement {
  /** Null before the first page is there. */
  readonly read: MergedStatement | null;
  readonly loadingMore: boolean;
  readonly error: string | null;
  loadMore(): void;
  retry(): void;
}

/** Drawn under the key of the account: another one's statement begins anew. */
export function useStatement(): Statement {
  const askAccount = useOrvoStore((state) => state.askAccount);
  const readPage = async (shown: readonly StatementEntry[], cursor?: string) =>
    mergeStatementPage(shown, await askAccount((calls) => calls.getBillingStatement({ limit: PAGE_SIZE, cursor })));
  const first = useKeptRead('statement', () => readPage([]), useIsFocused());
  const { busy, error, more, retry } = usePages(first, ({ items, nextCursor }) => readPage(items, nextCursor));
  const { data: read } = first;
  const failure = first.loading ? null : (error ?? first.error);
  return {
    read,
    loadingMore: busy === 'more',
    error: failure === null ? null : failureText(failure, texts.failed),
    loadMore() {
      if (read?.hasMore === true && read.nextCursor !== '') void more();
    },
    retry: () => void retry(),
  };
}
