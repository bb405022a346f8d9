import { CodedError } from '../../lib/coded-error';

/** An engine's reply that does not have the shape it must have. */
export class AgentContractError extends CodedError {
  constructor(code: 'session_list_shape' | 'session_list_cursor_loop' | 'prompt_ack_shape' | 'list_missing') {
    super(code);
    this.name = 'AgentContractError';
  }
}
