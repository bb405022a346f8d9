import { useState } from 'react';
import { usePress } from '../page-work/use-press';

/** A text to other people. It stays until it has arrived, and one can go on writing meanwhile. */
export function useWriting() {
  const [draft, setDraft] = useState('');
  const { busy, press } = usePress<'send'>();
  const text = draft.trim();
  const isSending = busy !== null;
  return {
    draft,
    setDraft,
    isSending,
    isReady: text !== '' && !isSending,
    send(begin: (text: string) => Promise<void>, failed: (error: unknown) => void) {
      const sendOut = async () => {
        await begin(text);
        // Also when the user looks at something else by now, and the press has ended with that.
        setDraft((now) => withoutSent(now, text));
      };
      void press('send', sendOut, { failed });
    },
  };
}

/** What was typed meanwhile stays, in front of it or behind it. */
function withoutSent(now: string, sent: string): string {
  const place = now.indexOf(sent);
  return place < 0 ? now : now.slice(0, place) + now.slice(place + sent.length).trimStart();
}
