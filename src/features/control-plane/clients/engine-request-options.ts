// What a call to the computer can ask for, and what the steps that send it hand to each other.
import type { Optional } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import type { RouteLabel } from './model/request-metric';

export type EngineRequestOptions = Optional<{
  method: string;
  /** Of the road that the configuration names. */
  token: string;
  workspace: string;
  headers: Readonly<Record<string, string>>;
  body: string | Uint8Array;
  signal: AbortSignal;
  /** The call stays within it. */
  budget: RequestBudget;
  /** The call's own limit; a question that names none lasts as long. */
  timeoutMs: number;
  /** Never through the cloud: the local network or the data channel only. */
  directOnly: boolean;
  /** With `directOnly`: a relayed data channel is not enough either. */
  directPathOnly: boolean;
  /** Never over the data channel. */
  skipRtc: boolean;
  /** With `directOnly`: fail at once when there is no direct way. */
  skipDirectWait: boolean;
  /** A POST that only reads. */
  controlRead: boolean;
  /** A POST that does no harm twice. */
  repeatable: boolean;
  /** Answer the text of the reply instead of its JSON. */
  rawText: boolean;
  /** Why the call is made, for the traffic figures. */
  meterTrigger: string;
  onTransport: (label: RouteLabel) => void;
  onFallback: (reason: string) => void;
  onStatus: (status: number) => void;
  /** How much of the reply has come so far, where it comes in pieces; what it throws ends the call. */
  onArriving: (count: number) => void;
  /** The size of the reply before it is read; what it throws fails the call. */
  onBytes: (count: number) => void;
}>;

/** One call on its way; every step works on this. */
export interface EngineCall {
  readonly baseUrl: string;
  readonly path: string;
  readonly options: EngineRequestOptions;
  readonly budget: RequestBudget;
  readonly readEpoch: number;
  readonly isRead: boolean;
  /** The way must still be the local network that the caller prepared. */
  readonly preparedLan: boolean;
  /** The same call with another token. None on a repeat: it is never repeated again. */
  readonly repeat?: (token: string) => Promise<unknown>;
}

/** A wrapped answer: that of a reply without content is undefined. */
export interface Answer {
  readonly reply: unknown;
}

export const isGet = ({ method = 'GET' }: EngineRequestOptions) => method.toUpperCase() === 'GET';
export const isRepeatable = (options: EngineRequestOptions) => isGet(options) || options.repeatable === true;
