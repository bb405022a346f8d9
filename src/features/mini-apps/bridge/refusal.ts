// What a page is told of a call that came to nothing. Pages branch on the code.
import { messageOf, UserError } from '../../../../lib/coded-error';
import { fieldsOf, isName, isText, type JsonRecord, parseJson } from '../../../../lib/json';
import { DirectOnlyUnavailableError, OrvoRequestError } from '../../control-plane/clients/model/request-errors';

/** It must not pass through the cloud, and there is no other way now. */
const NO_ROAD = 'not_available_on_relay';

/** A call that the phone itself does not carry out. */
export class Refusal extends Error {
  readonly reply: JsonRecord;

  constructor(code: string, error?: string) {
    super(code);
    this.reply = { code, ...(error === undefined ? {} : { error }) };
  }
}

const told = (error: unknown) => (error instanceof UserError ? error.text : messageOf(error));

/** `otherwise`: the code of a failure that has none. Without it the computer's own answer is passed on. */
export function failureReply(error: unknown, otherwise?: string): JsonRecord {
  if (error instanceof Refusal) return error.reply;
  const { code } = fieldsOf(error);
  // The page's app is gone from the computer, even if it is back by now.
  if (code === 'app_not_installed') return { code };
  if (error instanceof DirectOnlyUnavailableError || code === NO_ROAD) return { code: NO_ROAD, error: told(error), notSubmitted: true };
  if (otherwise !== undefined) return { code: isName(code) ? code : otherwise, error: told(error) };
  if (error instanceof OrvoRequestError && error.status > 0) return engineReply(error);
  return { code: 'rpc_error', error: told(error) };
}

function engineReply({ status, body, code, text }: OrvoRequestError): JsonRecord {
  const answer = fieldsOf(parseJson(body));
  const inner = fieldsOf(answer['error']);
  const isOpen = status >= 500 && answer['status'] === 'acceptance_unknown' && answer['recoverable'] === true;
  const names = ['clientRequestId', 'sessionId', 'messageId'].filter((name) => isText(answer[name]));
  return {
    httpStatus: status,
    status: isOpen ? 'acceptance_unknown' : status,
    code: [inner['code'], answer['code'], code].find(isText) ?? `http_${status}`,
    error: [inner['message'], answer['error']].find(isText) ?? text,
    ...Object.fromEntries(names.map((name) => [name, answer[name]])),
    ...(answer['notSubmitted'] === true ? { notSubmitted: true } : {}),
    ...(isOpen ? { queued: null, position: null, recoverable: true } : {}),
  };
}
