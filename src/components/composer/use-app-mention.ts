import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { failureText } from '../../features/control-plane/core/failure-text';
import { clock } from '../../platform/clock';
import { useOrvoStore } from '../shell/app-core';
import type { ComposerEditor } from './composer-editor';
import { insertAppMention } from './mentions/app-mentions';
import { detectAppMention } from './mentions/typed-mention';
import { mentionTexts as texts } from './texts';

const MAX_ROWS = 24;
const PAUSE_MS = 160;

/** The apps that fit what is being typed behind a "#", and the keys that choose one. Null while nothing is. */
export function useAppMention(editor: ComposerEditor) {
  const text = useStore(editor.store, (state) => state.text);
  const cursor = useStore(editor.store, (state) => state.selection.start);
  const apps = useOrvoStore((state) => state.apps);
  const refreshMobileApps = useOrvoStore((state) => state.refreshMobileApps);
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  /** The list stays away for this very text and cursor. */
  const [dismissed, setDismissed] = useState('');
  const [row, setRow] = useState(0);
  const [error, setError] = useState('');

  const place = `${text}:${cursor}`;
  const mention = place === dismissed ? null : detectAppMention(text, cursor);
  const query = mention?.query.toLowerCase();
  const [asked, setAsked] = useState(query);
  if (query !== asked) {
    setAsked(query);
    setRow(0);
    setError('');
  }
  useEffect(() => {
    if (query === undefined) return undefined;
    return clock.schedule(() => {
      refreshMobileApps(query).catch((failure: unknown) => {
        setError(failureText(failure, texts.notFound));
      });
    }, PAUSE_MS);
  }, [refreshMobileApps, query, connected]);

  if (mention === null || query === undefined) return null;
  const matches = apps.filter(({ id, name }) => `${name} ${id}`.toLowerCase().includes(query)).slice(0, MAX_ROWS);
  const chosen = Math.min(row, matches.length - 1);
  const pick = (at: number) => {
    const app = matches[at];
    if (app === undefined) return;
    const next = insertAppMention(text, mention.start, cursor, app.id, app.name);
    setDismissed(place);
    editor.write(next.text, next.cursor, true);
  };
  return {
    matches,
    chosen,
    error,
    pick,
    /** Answers whether the key was for the list. */
    takeKey(key: string): boolean {
      if (key === 'Escape') setDismissed(place);
      else if (matches.length === 0) return false;
      else if (key === 'ArrowDown') setRow((chosen + 1) % matches.length);
      else if (key === 'ArrowUp') setRow((chosen + matches.length - 1) % matches.length);
      else if (key === 'Enter' || key === 'Tab') pick(chosen);
      else return false;
      return true;
    },
  };
}
