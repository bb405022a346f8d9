import { useEffect, useRef, useState } from 'react';
import { wait } from '../../../lib/clock';
import { clock } from '../../platform/clock';
import type { ChatStatusPublisher } from '../status/use-chat-status-notice';

/** The next request is there at once: the second half of a double tap must not answer it. */
const DOUBLE_TAP_MS = 400;

type Answer = (onFailure: (text: string) => void) => Promise<unknown>;

/** One answer at a time. What became of it is of no interest any more once the page belongs to somebody else. */
export function useAnswering(shownId: string | null, notices: ChatStatusPublisher, onFailure: (text: string) => void) {
  const [submitting, setSubmitting] = useState(false);
  /** The request for which something was said to have failed. */
  const [failedId, setFailedId] = useState<string | null>(null);
  const isToldOf = failedId !== null && failedId === shownId;
  // Another device may answer it: then that is true no longer.
  useEffect(() => (isToldOf ? () => void notices.clear() : undefined), [isToldOf, notices]);
  const running = useRef<Answer | null>(null);

  const settle = () => {
    running.current = null;
    setSubmitting(false);
  };
  useEffect(() => settle, [notices]);

  const give = async (answer: Answer) => {
    if (running.current !== null || !notices.isCurrent()) return;
    running.current = answer;
    const isNewest = () => running.current === answer;
    notices.clear();
    setSubmitting(true);
    try {
      const given = answer((text) => {
        if (!isNewest()) return;
        onFailure(text);
        setFailedId(shownId);
      });
      await Promise.all([given, wait(clock, DOUBLE_TAP_MS)]);
    } catch {
      // Nothing has left: the request is still there to be answered.
    } finally {
      if (isNewest()) settle();
    }
  };
  return { submitting, give };
}
