// How a turn can fail: one for each thing that the app has to say about it.
import type { FailStep } from './step';

export const failures: Readonly<Record<string, FailStep>> = {
  generic: { fail: '模型服务暂时没有响应，请稍后重试。' },
  unnamed: { fail: 'upstream closed the connection', unnamed: true },
  credits_required: { fail: 'credits_required: balance 0.00', type: 'credits_required' },
  provider_quota: { fail: '429 insufficient_quota: monthly limit reached', type: 'provider_quota', provider: 'hanhai' },
  provider_auth: { fail: '401 invalid api key', type: 'provider_auth', provider: 'hanhai' },
  platform_quota: { fail: '429 platform limit', type: 'provider_quota', provider: 'dedide' },
  rate_limited: { fail: '429 too many requests', type: 'rate_limited' },
  provider_unavailable: { fail: '503 no account available', type: 'provider_unavailable' },
  stream_interrupted: { fail: 'stream ended before the answer was complete', type: 'stream_interrupted' },
};
