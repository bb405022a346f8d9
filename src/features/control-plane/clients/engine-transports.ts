// What the present connection offers to calls: one registration of each kind, and the newest calls for the diagnostics.
import type { JsonRecord } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import { tunnelledPath } from './model/engine-address';
import type { RequestMetric } from './model/request-metric';

export interface LanRenewal {
  readonly baseUrl: string;
  readonly token: string;
  readonly readEpoch: number;
  readonly signal: AbortSignal;
  readonly budget: RequestBudget;
}

interface LanTransportHandler {
  /** Empty while the local network is not in use. */
  currentLanBaseUrl(): string;
  /** Whether that way is connected, live and holds a ticket. Default: yes. */
  isCurrentLanActive?(baseUrl: string): boolean;
  /** Answers a new ticket, or null when the one used is no longer ours to renew. */
  renew(renewal: LanRenewal): Promise<string | null>;
}

export interface DcRequest {
  readonly method: string;
  /** The path on the computer, beginning "/agent/". */
  readonly path: string;
  readonly query?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly bodyText?: string;
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
}

export interface DcResponse {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly bodyText: string;
}

/** One of `onEnd` and `onError` is called, once. */
export interface DcStreamHandlers {
  /** Never cut inside a character. */
  onChunk(text: string): void;
  onEnd(): void;
  onError(code: string): void;
}

export interface FrameXray {
  readonly envelopes: Readonly<Record<string, number>>;
  readonly sseTypes: Readonly<Record<string, number>>;
}

/** What calls need of the data channel. */
export interface DataChannelTransport {
  readonly isAlive: boolean;
  readonly isDirect: boolean;
  readonly lastReceivedAgoMs: number;
  /** Bytes that still wait to leave. */
  readonly bufferedAmount: number;
  /** What has arrived, by its kind. */
  readonly frameXray: FrameXray;
  /** The computer has a file for the phone. */
  onRelayAttachmentOffer?: ((offer: JsonRecord) => void) | null;
  request(request: DcRequest): Promise<DcResponse>;
  /** An answer that goes on and on. The budget counts until its first piece; the result ends it. */
  openStream(request: Omit<DcRequest, 'bodyText'>, handlers: DcStreamHandlers, budget?: RequestBudget): () => void;
}

/** Waits that long at most for a way that does not pass through the cloud. */
type DirectTransportAwaiter = (ms: number) => Promise<boolean>;

type RequestMetricObserver = (metric: RequestMetric) => void;

type Unregister = () => void;

export interface EngineTransports {
  registerLanTransportHandler(handler: LanTransportHandler): Unregister;
  registerWebRtcTransport(transport: DataChannelTransport | null): Unregister;
  registerDirectTransportAwaiter(awaiter: DirectTransportAwaiter): Unregister;
  registerRequestMetricObserver(observer: RequestMetricObserver): Unregister;
  getLanTransportHandler(): LanTransportHandler | null;
  getWebRtcTransport(): DataChannelTransport | null;
  awaitDirectTransport: DirectTransportAwaiter;
  renewLanTicket: LanTransportHandler['renew'];
  /** `path` is the whole path of the call, which the observer gets without query and tunnel. */
  recordMetric(metric: RequestMetric, path: string): void;
  /** Newest first. */
  getRequestMetrics(): readonly RequestMetric[];
}

const MAX_METRICS = 60;

function createSlot<T>() {
  let held: T | null = null;
  return {
    get: () => held,
    /** The result empties the slot, unless something newer is in it. */
    register(value: T | null): Unregister {
      held = value;
      return () => {
        if (held === value) held = null;
      };
    },
  };
}

export function createEngineTransports(): EngineTransports {
  const lan = createSlot<LanTransportHandler>();
  const dataChannel = createSlot<DataChannelTransport>();
  const awaiter = createSlot<DirectTransportAwaiter>();
  const observer = createSlot<RequestMetricObserver>();
  let metrics: readonly RequestMetric[] = [];

  return {
    registerLanTransportHandler: lan.register,
    registerWebRtcTransport: dataChannel.register,
    registerDirectTransportAwaiter: awaiter.register,
    registerRequestMetricObserver: observer.register,
    getLanTransportHandler: lan.get,
    getWebRtcTransport: dataChannel.get,
    awaitDirectTransport: async (ms) => (await awaiter.get()?.(ms)) ?? false,
    renewLanTicket: async (renewal) => (await lan.get()?.renew(renewal)) ?? null,
    recordMetric(metric, path) {
      metrics = [metric, ...metrics].slice(0, MAX_METRICS);
      try {
        observer.get()?.({ ...metric, path: (tunnelledPath(path) ?? path).replace(/\?.*/s, ''), routes: [...metric.routes] });
      } catch {
        // Whoever watches calls must not be able to fail them.
      }
    },
    getRequestMetrics: () => metrics,
  };
}
