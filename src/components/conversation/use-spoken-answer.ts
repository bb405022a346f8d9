import { useEffect, useRef } from 'react';
import { Platform } from 'react-native';
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { screenReader } from '../../platform/screen-reader';
import { rowTexts } from '../conversation-rows/texts';
import { plainText } from '../rich-text/plain-text';
import { conversationTexts } from './texts';

function outcomeOf(rows: readonly ChatRow[]): string {
  const last = rows.findLast(({ kind }) => kind === 'user' || kind === 'assistant' || kind === 'error');
  if (last?.kind === 'assistant' && !last.streaming) return plainText(last.text);
  // In the browser the row itself is an alert; Android would read it anew whenever the list brings it back.
  if (last?.kind === 'error' && Platform.OS !== 'web') return `${rowTexts.runFailed}：${last.text}`;
  return '';
}

/** Says that an answer is awaited, and reads it out once it is complete: while it grows, each new word would have all of it read again. */
export function useSpokenAnswer(isAtWork: boolean, isInFront: boolean, rows: readonly ChatRow[]): void {
  const isAwaited = useRef(false);
  useEffect(() => {
    const wasAwaited = isAwaited.current;
    if (isAtWork || !isInFront) {
      isAwaited.current = isAtWork && isInFront;
      if (isAwaited.current && !wasAwaited) screenReader.say(conversationTexts.waiting);
      return;
    }
    if (!wasAwaited) return;
    // On a slow line the last words come after the work has ended.
    const outcome = outcomeOf(rows);
    if (outcome === '') return;
    isAwaited.current = false;
    screenReader.say(outcome);
  }, [isAtWork, isInFront, rows]);
}
