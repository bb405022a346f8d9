// Writes one call down while it is on its way: its roads, its size and its outcome, for the diagnostics and the traffic figures.
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, present, textOr } from '../../../../lib/json';
import type { EngineRequestOptions } from './engine-request-options';
import type { EngineTransports } from './engine-transports';
import { OrvoRequestError } from './model/request-errors';
import { businessOkOf, shownPath, type RequestMetric, type RouteLabel } from './model/request-metric';
import type { RequestMetering, TrafficRequest } from './request-metering';

interface RequestRecordDeps {
  readonly clock: Clock;
  readonly transports: Pick<EngineTransports, 'recordMetric'>;
  readonly metering: RequestMetering;
}

interface RequestRecord {
  /** The caller's options, with ears of our own in front of the caller's. */
  readonly options: EngineRequestOptions;
  succeeded(reply: unknown): void;
  failed(error: unknown): void;
}

const CACHE_OUTCOMES = ['snapshot', 'diff', 'reset', 'notModified'] as const;

/** With `mayRenew` a refusal of the token counts as a request of its own, since the call will go out again. */
export function startRequestRecord(deps: RequestRecordDeps, path: string, options: EngineRequestOptions, mayRenew: boolean): RequestRecord {
  const { clock, transports, metering } = deps;
  const at = clock.wall();
  const start = clock.monotonic();
  const ownerHash = metering.trafficRequestOwner();
  const routes: RouteLabel[] = [];
  let fallback: string | undefined;
  let bytes = 0;
  let status: number | null = null;
  let isMetered = false;

  const meter = (reply?: unknown) => {
    if (isMetered) return;
    isMetered = true;
    metering.recordTrafficRequest({
      at,
      path,
      trigger: options.meterTrigger ?? 'request',
      transport: routes.at(-1) ?? 'cloud',
      payloadBytes: bytes,
      durationMs: clock.monotonic() - start,
      status,
      ...present({ ownerHash }),
      ...contentOf(reply),
    });
  };
  const record = (outcome: Pick<RequestMetric, 'status' | 'error' | 'businessOk'>) => {
    const ms = clock.monotonic() - start;
    transports.recordMetric({ at, path: shownPath(path), ms, bytes, routes: [...routes], ...present({ fallback }), ...outcome }, path);
  };

  return {
    options: {
      ...options,
      onTransport(label) {
        routes.push(label);
        options.onTransport?.(label);
      },
      onFallback(reason) {
        fallback = reason;
        options.onFallback?.(reason);
      },
      onBytes(count) {
        bytes = count;
        options.onBytes?.(count);
      },
      onStatus(code) {
        status = code;
        if (code === 401 && mayRenew) meter();
        options.onStatus?.(code);
      },
    },
    succeeded(reply) {
      record({ status, error: null, ...present({ businessOk: businessOkOf(reply) }) });
      meter(reply);
    },
    failed(error) {
      record({
        status: error instanceof OrvoRequestError ? error.status : null,
        error: error instanceof Error ? error.message : String(error),
      });
      meter();
    },
  };
}

/** What a reply of the sync reads says of its own content. */
function contentOf(reply: unknown): Pick<TrafficRequest, 'cacheOutcome' | 'contentVersion'> {
  const { status, contentVersion } = fieldsOf(reply);
  return present({
    cacheOutcome: CACHE_OUTCOMES.find((outcome) => outcome === status),
    contentVersion: textOr(contentVersion, undefined),
  });
}
