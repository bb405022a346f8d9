import { isOutcomeUnknown, OUTCOME_UNKNOWN } from '../../../lib/write-or-find';
import { accountFormError, enterpriseRestriction, refusedCodeMessage } from '../../features/control-plane/clients/model/account-messages';
import { failureText } from '../../features/control-plane/core/failure-text';

/** What a form about signing in says. `unconfirmed`: what to do when nobody knows whether it was done. */
export const formFailure = (error: unknown, unconfirmed: string): string =>
  isOutcomeUnknown(error) ? unconfirmed : accountFormError(error);

/** The same where the account ends. */
export const endingFailure = (error: unknown, fallback: string, unconfirmed: string): string =>
  enterpriseRestriction(error) ?? refusedCodeMessage(error) ?? failureText(error, fallback, { [OUTCOME_UNKNOWN]: unconfirmed });
