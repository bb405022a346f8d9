import { codedError } from '../../../../lib/coded-error';
import { isSealedOrigin, normalizeBaseUrl } from '../core/base-url';
import type { EngineRequestsDeps } from './engine-requests';

/** The ways to the computer for what is secret: nothing leaves in the clear, and the diagnostics keep no word of it. */
export function sealExits(exits: EngineRequestsDeps): EngineRequestsDeps {
  const { cloud, metering, transports } = exits;
  return {
    ...exits,
    cloud: {
      async boundedFetch(url, options, timeoutMs) {
        if (!isSealedOrigin(normalizeBaseUrl(url))) throw codedError('computer_transport_untrusted');
        return cloud.boundedFetch(url, options, timeoutMs);
      },
    },
    metering: {
      ...metering,
      recordTraffic({ sampleHead: _unread, ...sample }) {
        metering.recordTraffic(sample);
      },
    },
    transports: {
      ...transports,
      recordMetric(metric, path) {
        // The message of a refusal holds the whole reply.
        const error = metric.error !== null && metric.status !== null ? `HTTP ${String(metric.status)}` : metric.error;
        transports.recordMetric({ ...metric, error }, path);
      },
    },
  };
}
