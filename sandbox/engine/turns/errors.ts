// How a turn can fail: one for each thing that the app has to say about it.
import type { FailStep } from './step';

export const failures: Readonly<Record<string, FailStep>> = {
  generic: { fail: '模型服务暂时没有响应，请稍后重试。' },
  unnamed: { fail: 'upstream closed the connection', unnamed: true },
  credits_required: { fail: 'credits_required: balance 0.00', provider: 'dedide' },
  provider_quota: { fail: '403 insufficient_quota: monthly limit reached', status: 403, provider: 'hanhai' },
  provider_auth: { fail: '401 invalid api key', status: 401, provider: 'hanhai' },
  platform_quota: { fail: '429 platform limit', type: 'provider_quota', provider: 'dedide' },
  rate_limited: { fail: '429 too many requests', status: 429 },
  provider_unavailable: { fail: '503 no available accounts', status: 503 },
  stream_interrupted: { fail: 'stream stalled before the answer was complete' },
};
