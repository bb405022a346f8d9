/*
 * Lets one answer the requests of an assistant without an assistant. The asking steps of the
 * sandbox engine are turned into records, read by the app's own normalizers and put into a sample
 * store under one session. `ConversationDialogs` shows what is open there. Each answer calls
 * `settle`, which takes the request out of the store, and the change brings up what is left.
 */
import { askingSteps } from '../../sandbox/engine/turns/forms';
import { ConversationDialogs } from '../../src/components/conversation-sheets/ConversationDialogs';
import { ChatStatusProvider } from '../../src/components/status/ChatStatusProvider';
import type { RuntimeData } from '../../src/features/control-plane/core/state';
import { normalizePendingPermission, normalizePendingQuestion } from '../../src/features/control-plane/prompts/model/read-pending-request';
import { SampleCore } from '../screens/sample-core';
import { connectedTo, createSampleStore } from '../screens/sample-store';

const SESSION = 's1';
const steps = Object.entries(askingSteps);

/**
 * Steps that need no permission give an empty list and so vanish, as do records that the
 * normalizer gives back as null or undefined. A step that runs `git` would suggest `git:*`.
 */
const permissions = steps.flatMap(([id, step]) => {
  if (!('needs' in step)) return [];
  const { needs: title, args, run } = step;
  const record = { id, sessionId: SESSION, title, args, suggestions: [`${run}:*`], sessionApproval: { label: '本会话内都允许' } };
  return normalizePendingPermission(record) ?? [];
});
/**
 * Tries `ask` first, then `choose`; a step with neither is left out.
 */
const questions = steps.flatMap(([id, step]) => {
  if ('ask' in step) return normalizePendingQuestion({ id, sessionId: SESSION, kind: 'ask', questions: step.ask }) ?? [];
  if (!('choose' in step)) return [];
  const options = 'from' in step ? step.from : [];
  const record = { id, sessionId: SESSION, title: step.choose, body: 'body' in step ? step.body : '', options };
  // Without options there is nothing to pick from, so the kind becomes `input`; one option is
  // enough for `select`. The mere presence of `several` makes it `multi`, whatever its value.
  return normalizePendingQuestion({ ...record, multi: 'several' in step, kind: options.length === 0 ? 'input' : 'select' }) ?? [];
});

const store = createSampleStore({
  ...connectedTo('mac'),
  pendingPermissionsByConversation: { [SESSION]: permissions },
  pendingQuestionsByConversation: { [SESSION]: questions },
});

/** An answer leads to the next. */
const settle = (session: string, id: string) => {
  // Returns a record with this one session, which is enough as the store was seeded with no other.
  // An unknown session counts as empty.
  const without = <Request extends { readonly id: string }>(open: Readonly<Record<string, readonly Request[]>>) => ({
    [session]: (open[session] ?? []).filter((request) => request.id !== id),
  });
  // The id is taken out of both lists, so one function can settle permissions and questions alike.
  store.setState(({ pendingPermissionsByConversation, pendingQuestionsByConversation }): Partial<RuntimeData> => ({
    pendingPermissionsByConversation: without(pendingPermissionsByConversation),
    pendingQuestionsByConversation: without(pendingQuestionsByConversation),
  }));
  return Promise.resolve();
};
// Replaces the store's own actions. The answer itself is ignored: `settle` takes only the session
// and the id. The cast spares the functions a check against the real signatures.
store.setState({
  respondToPermission: settle,
  respondToQuestion: settle,
  respondToQuestionMulti: settle,
  rejectQuestion: settle,
} as object);

/**
 * Agrees to everything, so no notice counts as outdated.
 */
const notices = { publish: () => true, clear: () => true, isCurrent: () => true };

/** Everything that an assistant may ask, one after the other. */
export function Dialogs() {
  return (
    <SampleCore store={store}>
      <ChatStatusProvider route="/">
        <ConversationDialogs sessionId={SESSION} active notices={notices} onFailure={() => undefined} />
      </ChatStatusProvider>
    </SampleCore>
  );
}
