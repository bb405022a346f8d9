import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { clock } from '../../platform/clock';
import { useApp } from '../shell/app-core';
import { drawerLocalOrder, historyFacts, historyOf, historyRows } from './history-rows';
import type { HistoryView } from './history-view';

/**
 * The rows of the history. Their order is that of the first drawing, so that nothing moves under a finger; a list that was empty
 * then is put in order once more when it comes.
 */
export function useHistoryRows(view: HistoryView, query: string) {
  const history = historyOf(useApp(useShallow(historyFacts)));
  const isEmpty = history.conversations.length === 0;
  const [frozen, setFrozen] = useState(() => ({ order: drawerLocalOrder(history, clock.wall()), isAwaited: isEmpty }));
  let { order } = frozen;
  if (frozen.isAwaited && !isEmpty) {
    order = drawerLocalOrder(history, clock.wall());
    setFrozen({ order, isAwaited: false });
  }
  return {
    rows: historyRows(history, order, view, query),
    putInOrder() {
      setFrozen({ order, isAwaited: true });
    },
  };
}
