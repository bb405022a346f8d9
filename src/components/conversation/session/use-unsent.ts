import { useEffect, useState } from 'react';
import type { DraftContext } from '../../composer/composer-editor';
import { useCore } from '../../shell/app-core';

/** What was being written when the conversation went away: no other page would show it again. */
export function useUnsent(draft: DraftContext | null, isMissing: boolean): string {
  const { drafts } = useCore();
  /** A conversation that is gone does not know its draft any more. */
  const [last, setLast] = useState(draft);
  if (draft !== null && draft !== last) setLast(draft);
  const [text, setText] = useState('');
  useEffect(() => {
    if (!isMissing || last === null) return;
    drafts.loadComposerDraft(last.ownerKey, last.key).then(
      (found) => {
        setText(found?.text ?? '');
      },
      () => undefined,
    );
  }, [drafts, last, isMissing]);
  return text;
}
