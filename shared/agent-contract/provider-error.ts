// How the computer tells that a model's provider has failed, and with which `fennErrorType`: by it the phone knows what helps.
import { present } from '../../lib/json';

interface FailedMessage {
  readonly stopReason: string;
  readonly errorMessage?: string | undefined;
  /** Of the request that failed. */
  readonly errorStatus?: number | undefined;
  readonly provider?: string | undefined;
}

interface ProviderError {
  readonly code: 'provider.error';
  readonly message: string;
  readonly retryable: true;
  readonly providerId?: string;
  readonly fennErrorType?: string;
}

/** The one whose models are paid with the account's credits. */
const PLATFORM = 'dedide';

const NO_ACCOUNT = /no available (?:[\w-]+ )?accounts|account_select_failed|无可用账号/i;
const TOO_OFTEN = /rate[_ ]limit|too many requests|resource_exhausted|限流/i;
const REFUSED = /usage limit|quota|billing|credit|额度|余额|insufficient balance/i;
const BAD_KEY = /api[ _-]?key\S*(?:expired|invalid|已过期|失效)|invalid\S*api[ _-]?key/i;

/** Whether an answer broke off on its way from the provider. */
export const isStreamInterruptedMessage = (text: string): boolean =>
  /\bstream stalled\b|\bsocket connection (?:was )?closed unexpectedly\b|^(?:error:\s*)?socket is closed\.?$/i.test(text.trim());

function typeOf(text: string, status: number | undefined, provider: string): string | undefined {
  if (NO_ACCOUNT.test(text)) return 'provider_unavailable';
  if (status === 429 || TOO_OFTEN.test(text)) return 'rate_limited';
  if (status === 401 || status === 403 || REFUSED.test(text)) {
    if (provider === PLATFORM && status === 401 && BAD_KEY.test(text)) return 'provider_auth';
    if (provider === PLATFORM || provider === '') return 'credits_required';
    return status === 401 ? 'provider_auth' : 'provider_quota';
  }
  return isStreamInterruptedMessage(text) ? 'stream_interrupted' : undefined;
}

/** Null for a message that has not failed. `providerId`: who is asked when the message does not say it. */
export function projectProviderError(message: FailedMessage, providerId = ''): ProviderError | null {
  const { stopReason, errorMessage: text = 'provider 错误', errorStatus, provider = '' } = message;
  if (stopReason !== 'error') return null;
  const asked = provider.trim() || providerId.trim();
  const known = present({ providerId: asked || undefined, fennErrorType: typeOf(text, errorStatus, asked) });
  return { code: 'provider.error', message: text, retryable: true, ...known };
}
