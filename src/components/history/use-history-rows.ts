import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { withOlder } from '../../features/control-plane/sessions/model/session-groups';
import { clock } from '../../platform/clock';
import { useOrvoStore, useCore } from '../shell/app-core';
import { drawerLocalOrder, historyFacts, historyOf, historyRows } from './history-rows';
import type { HistoryView } from './history-view';

/**
 * The rows of the history. Their order is that of the first drawing, so that nothing moves under a finger; what is loaded later
 * stands below.
 */
export function useHistoryRows(view: HistoryView, query: string) {
  const { store } = useCore();
  const history = historyOf(useOrvoStore(useShallow(historyFacts)));
  const [frozen, setFrozen] = useState(() => drawerLocalOrder(history, clock.wall()));
  const order = withOlder(frozen, history.groups);
  if (order !== frozen) setFrozen(order);
  return {
    rows: historyRows(history, order, view, query),
    putInOrder() {
      setFrozen(drawerLocalOrder(historyOf(historyFacts(store.getState())), clock.wall()));
    },
  };
}
