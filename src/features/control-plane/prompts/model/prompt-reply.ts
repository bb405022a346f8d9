// What the computer has answered to a prompt. An answer that does not speak of this very prompt counts as none at all.
import { codedError } from '../../../../../lib/coded-error';
import { AgentContractError } from '../../../../../shared/agent-contract/agent-contract-error';
import { isPromptAcceptance, type PromptAcceptance } from '../../../../../shared/agent-contract/prompt-acceptance';

/** Undefined for a reply without a body: then the prompt is taken. */
export function readPromptReply(reply: unknown, clientRequestId: string): PromptAcceptance | undefined {
  if (reply === undefined || reply === null) return undefined;
  if (!isPromptAcceptance(reply)) throw new AgentContractError('prompt_ack_shape');
  if ((reply.clientRequestId ?? clientRequestId) !== clientRequestId) throw codedError('prompt_ack_intent_mismatch');
  return reply;
}
