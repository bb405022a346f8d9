/*
 * Checks how the text, status and provider of a failed message settle its error type, and which
 * messages give no error at all.
 */
import { expect, it } from 'vitest';
import { isStreamInterruptedMessage, projectProviderError } from './provider-error';

// Order decides the first row: its text is tested before its 429, which alone makes 'busy'
// rate_limited. The two key rows differ by one sign: the pattern allows no space right after
// "invalid", so the spaced text falls through to credits_required.
it.each([
  ['no available claude-max accounts', 429, 'hanhai', 'provider_unavailable'],
  ['busy', 429, 'dedide', 'rate_limited'],
  ['Rate_Limit: quota', 403, 'hanhai', 'rate_limited'],
  ['invalid_api_key', 401, 'dedide', 'provider_auth'],
  ['invalid api key', 401, 'dedide', 'credits_required'],
  ['forbidden', 403, 'hanhai', 'provider_quota'],
  ['forbidden', 401, 'hanhai', 'provider_auth'],
  ['over quota', undefined, ' ', 'credits_required'],
  ['Error: socket is closed.', undefined, 'hanhai', 'stream_interrupted'],
  ['out of ideas', 500, 'hanhai', undefined],
])('tells what "%s" with %s of "%s" means', (errorMessage, errorStatus, provider, type) => {
  expect(projectProviderError({ stopReason: 'error', errorMessage, errorStatus, provider })?.fennErrorType).toBe(type);
});

it('tells only of messages that failed, and who was asked', () => {
  expect(projectProviderError({ stopReason: 'stop', errorMessage: 'over quota' })).toBeNull();
  expect(projectProviderError({ stopReason: 'error', provider: ' ' }, ' hanhai ')).toEqual({
    code: 'provider.error',
    message: 'provider 错误',
    retryable: true,
    providerId: 'hanhai',
  });
  // "socket is closed" counts only as the whole text, apart from a leading "error:" and a final
  // full stop.
  expect(['the socket connection was closed unexpectedly', 'socket is closed for good'].map(isStreamInterruptedMessage)).toEqual([
    true,
    false,
  ]);
});
