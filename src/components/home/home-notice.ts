// What the home page has to tell in the one line above it.
import { getWorkspaceLabel } from '../../features/control-plane/core/config-labels';
import type { ConnectionCopy } from '../../features/control-plane/core/copy/copy';
import { pendingDeliveryState } from '../../features/control-plane/prompts/model/delivery-state';
import type { ChatStatusNotice } from '../status/chat-status-registry';
import type { HomeState } from './home-state';
import { homeTexts as texts } from './texts';

interface HomeNoticeActions {
  readonly query: () => void;
  readonly retry: () => void;
  readonly readAgain: () => void;
  readonly chooseModel: () => void;
}

export function homeNotice(
  { message, modelError }: HomeState,
  { query, retry, readAgain, chooseModel }: HomeNoticeActions,
  { outbox, deliveryActions }: Pick<ConnectionCopy, 'outbox' | 'deliveryActions'>,
): ChatStatusNotice | null {
  if (message?.fate === 'unclear') {
    const actions = [{ label: deliveryActions.query, onPress: query }];
    return { kind: 'progress', text: outbox.unknown, details: `${deliveryActions.checking}\n${message.pending.text}`, actions };
  }
  if (message?.fate === 'kept') {
    const details = message.pending.error ?? deliveryActions.original;
    return { kind: 'error', text: outbox.failed, details, actions: [{ label: deliveryActions.retry, onPress: retry }] };
  }
  if (message?.fate === 'elsewhere') {
    const { scope, text } = message.pending;
    return { kind: 'error', text: outbox.failed, details: texts.failedElsewhere(getWorkspaceLabel(scope.directory), text) };
  }
  if (message?.fate === 'failed') {
    const details = texts.failed(message.pending.error);
    return { kind: 'error', text: outbox.failed, details, actions: [{ label: texts.chooseModel, onPress: chooseModel }] };
  }
  if (modelError !== null) {
    const actions = [
      { label: texts.readAgain, onPress: readAgain },
      { label: texts.chooseModel, onPress: chooseModel },
    ];
    return { kind: 'error', text: modelError, actions };
  }
  return message === null ? null : { kind: 'progress', text: outbox[pendingDeliveryState(message.pending)] };
}
