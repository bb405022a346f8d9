import { entryOf } from '../../../../lib/records';
import { stopControlVisible } from '../../../features/control-plane/prompts/model/stop-episode';
import { useOrvoStore } from '../../shell/app-core';
import type { ChatStatusPublisher } from '../../status/use-chat-status-notice';

/** The button that stops what goes on in a session. */
export function useSessionStop(id: string, notices: ChatStatusPublisher, fail: (text: string) => void) {
  const stops = useOrvoStore(({ stopRequestsBySessionId }) => entryOf(stopRequestsBySessionId, id) ?? 0);
  const episode = useOrvoStore(({ stopEpisodeBySessionId }) => entryOf(stopEpisodeBySessionId, id));
  const stopGeneration = useOrvoStore((state) => state.stopGeneration);
  return {
    isActive: stopControlVisible(episode, stops),
    isOnItsWay: stops > 0 || episode?.phase === 'settling',
    // Twice: what goes on, and what would follow.
    isDisabled: stops >= 2,
    press() {
      if (!notices.isCurrent()) return;
      notices.clear();
      void stopGeneration(id, fail);
    },
  };
}
