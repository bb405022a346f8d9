import { router } from 'expo-router';
import { useState } from 'react';
import { isAbort } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { failureText, failureSentence } from '../../../features/control-plane/core/failure-text';
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { heldRowMessageId } from '../../../features/control-plane/sessions/model/rows/row-cache';
import { clipboard } from '../../../platform/clipboard';
import { projectMentionEditor } from '../../composer/mentions/mention-editor';
import type { RowHandlers } from '../../conversation-rows/RowView';
import { textAsRead } from '../../rich-text/text-as-read';
import { useOrvoStore } from '../../shell/app-core';
import type { ChatStatusPublisher } from '../../status/use-chat-status-notice';
import { messageActionText, type RowAction } from '../row-actions';
import { conversationTexts as texts } from '../texts';
import { requestIdOf } from './session-notice';

/** What the rows of a session set off. Once the page shows something else than when it was drawn, nothing happens any more. */
export function useSessionActions(sessionId: string, rows: readonly ChatRow[], notices: ChatStatusPublisher) {
  const retryPrompt = useOrvoStore((state) => state.retryFailedPrompt);
  const queryPrompt = useOrvoStore((state) => state.queryUnknownPrompt);
  const retryTurn = useOrvoStore((state) => state.retryFailedTurn);
  const recallMessage = useOrvoStore((state) => state.recallQueuedMessage);
  const drainMessages = useOrvoStore((state) => state.drainQueuedMessages);
  const stopSubagent = useOrvoStore((state) => state.stopSubagent);
  /** The message that was held down, as it stands now, and the text that is being selected. */
  const [heldId, setHeldId] = useState<string | null>(null);
  const held = rows.find(({ id }) => id === heldId) ?? null;
  const [selecting, setSelecting] = useState('');

  const understood = { label: texts.understood, onPress: notices.clear, closes: true };
  const tell = (kind: 'error' | 'info', text: string) => notices.publish({ kind, text, actions: [understood] });
  const fail = (text: string) => {
    tell('error', text);
  };

  const recall = async (row: ChatRow) => {
    const messageId = heldRowMessageId(row.id);
    if (messageId === null || !notices.isCurrent()) return;
    try {
      await recallMessage(sessionId, messageId);
    } catch {
      fail(deviceCopy().deliveryActions.recallUnknown);
    }
  };
  const drain = async () => {
    try {
      await drainMessages(sessionId);
    } catch (error) {
      if (isAbort(error)) return;
      const text = failureSentence(error, texts.sendFailed(failureText(error, texts.tryAgain)));
      fail(fieldsOf(error)['status'] === 409 ? texts.busy : text);
    }
  };
  const handlers: RowHandlers = {
    onRetryFailed(row) {
      const id = requestIdOf(row);
      if (id !== null && notices.isCurrent()) void retryPrompt(sessionId, id);
    },
    onQueryUnknown(row) {
      const id = requestIdOf(row);
      if (id === null || !notices.isCurrent()) return;
      notices.clear();
      void queryPrompt(sessionId, id, fail);
    },
    onRetryError() {
      if (notices.isCurrent()) void retryTurn(sessionId, ({ kind, text }) => void tell(kind, text));
    },
    onRecallHeld: (row) => void recall(row),
    onLongPressRow({ id }) {
      setHeldId(id);
    },
    onStopSubagent: (subagentId) => stopSubagent(sessionId, subagentId),
    onOpenArchive(compactionId) {
      router.push({ pathname: '/session-archive', params: { sessionId, compactionId } });
    },
    onRecharge() {
      router.push('/recharge');
    },
  };
  const handleActionSelect = (key: RowAction['key']) => {
    if (held === null || !notices.isCurrent()) return;
    setHeldId(null);
    const text = messageActionText(held);
    if (key === 'recall') void recall(held);
    else if (key === 'drain') void drain();
    else if (text.trim() !== '') {
      if (key === 'copy') void clipboard.setText(text).catch(() => undefined);
      else setSelecting(held.kind === 'assistant' ? textAsRead(text) : projectMentionEditor(text).text);
    }
  };
  return {
    handlers,
    fail,
    sheets: {
      held,
      handleActionSelect,
      selecting,
      close() {
        setHeldId(null);
        setSelecting('');
      },
    },
  };
}
