import { fieldsOf, isName, parseJson } from '../../../lib/json';
import { OrvoRequestError } from '../../features/control-plane/clients/model/request-errors';
import { failureText } from '../../features/control-plane/core/failure-text';
import { providerTexts as texts } from './texts';

/** Why something did not work: the computer's own sentence, if it has one. */
export function refusalText(error: unknown, fallback: string = texts.tryAgain): string {
  if (error instanceof OrvoRequestError) {
    const { message } = fieldsOf(fieldsOf(parseJson(error.body))['error']);
    if (isName(message)) return message;
  }
  return failureText(error, fallback, { pc_bridge_offline: texts.notConnected });
}
