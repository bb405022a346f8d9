// What the engine asks of the user.
import { fieldsOf, listOf } from '../../../../../lib/json';
import { engineCalls } from './engine-caller';

/** What the user may answer to a permission, and what the computer calls that. */
const DECISIONS = { once: 'allow', always: 'always', session: 'session', reject: 'deny' } as const;
export type PermissionReply = keyof typeof DECISIONS;

const requestsOf = (reply: unknown) => listOf(fieldsOf(reply)['requests']);

export const interactionCalls = engineCalls({
  listPendingPermissions: async (pc) => requestsOf(await pc.inWorkspace('agentApi.listPendingPermissions', {})),
  listPendingQuestions: async (pc) => requestsOf(await pc.inWorkspace('agentApi.listPendingQuestions', {})),
  replyPermission: (pc, requestId: string, reply: PermissionReply) =>
    pc.inWorkspace('agentApi.answerPermission', { requestId }, { decision: DECISIONS[reply] }),
  /** One list of chosen texts per question. */
  replyQuestion(pc, requestId: string, answers: readonly (readonly string[])[]) {
    const chosen = answers.flat();
    return pc.inWorkspace('agentApi.answerQuestion', { requestId }, { answer: chosen.length === 1 ? chosen[0] : chosen });
  },
  replyNativeAsk: (pc, requestId: string, answer: unknown) => pc.inWorkspace('agentApi.answerQuestion', { requestId }, { answer }),
  rejectQuestion: (pc, requestId: string) => pc.inWorkspace('agentApi.answerQuestion', { requestId }, { answer: null }),
});
