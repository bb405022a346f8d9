// What the assistant does in one turn, told as a list of steps. The same steps write live turns and old history.
import type { JsonRecord } from '../../../lib/json';
import type { MobilePart } from '../../../shared/agent-contract/mobile-sync/view';

export interface AskedOption {
  readonly label: string;
  readonly description?: string;
  readonly preview?: string;
  readonly value?: string;
  readonly disabled?: boolean;
}

/** A question of the ask tool. With `form` it has a control of its own, and the first one may carry the layout of them all. */
export interface AskedQuestion {
  readonly id: string;
  readonly question: string;
  readonly options: readonly AskedOption[];
  readonly multi?: boolean;
  readonly control?: string;
  readonly defaultValue?: string | readonly string[];
  readonly [field: string]: unknown;
}

export interface ToolStep {
  readonly run: string;
  readonly title: string;
  readonly args?: JsonRecord;
  /** What the call says of itself while it runs. */
  readonly updates?: readonly string[];
  readonly result?: string;
  readonly ms?: number;
  /** "path +12 -3": a file that the call changed. */
  readonly files?: readonly string[];
  /** The names of pictures that the assistant looks at. */
  readonly looksAt?: readonly string[];
  readonly fails?: string;
  /** Asks first; a refusal ends the call. */
  readonly needs?: string;
  readonly answered?: unknown;
}

export interface AskStep {
  readonly ask: readonly AskedQuestion[];
  /** What was answered in the past. */
  readonly answered?: unknown;
  /** After how many milliseconds the form is sent as it stands. */
  readonly timeout?: number;
}

/** A question of the older kind: one of the options, several of them one after another, or a text where there are none. */
export interface ChooseStep {
  readonly choose: string;
  readonly body?: string;
  readonly from?: readonly AskedOption[];
  readonly several?: boolean;
  readonly answered?: unknown;
}

export interface SpawnStep {
  readonly spawn: string;
  readonly agents: readonly {
    readonly name: string;
    readonly task: string;
    readonly summary: string;
    /** How many calls it makes. Default: a few. */
    readonly calls?: number;
    readonly ends?: 'failed' | 'aborted';
  }[];
}

/** A line of the engine itself: it shows where it happens, and no page of the history repeats it. */
export interface NoticeStep {
  readonly notice: string;
  readonly as?: 'info' | 'warning' | 'error' | 'reminder' | 'output';
}

/** A message of an extension, which the history keeps. */
export interface TellStep {
  readonly tell: string;
  readonly type?: string;
  readonly by?: string;
  readonly details?: unknown;
}

export interface JobsStep {
  readonly jobs: readonly { readonly label: string; readonly report: string; readonly ms: number }[];
}

export interface CompactStep {
  /** What is left of the older messages. */
  readonly compact: string;
  readonly from: number;
  readonly to: number;
}

/** Prompts that wait for a while and are then taken back, or lost. */
export interface HoldStep {
  readonly hold: readonly { readonly text: string; readonly queue: 'steer' | 'followUp' }[];
  readonly until: 'removed' | 'lost';
}

export interface FailStep {
  readonly fail: string;
  /** Of the request to the model's provider. */
  readonly status?: number;
  /** "provider_quota" and so on, in place of what follows from the rest. */
  readonly type?: string;
  readonly provider?: string;
  /** The event does not say which message failed. */
  readonly unnamed?: boolean;
  /** The engine goes on by itself. */
  readonly survives?: boolean;
}

export type Step =
  | { readonly think: string }
  | { readonly say: string }
  /** Any other part of an answer, as the engine keeps it. */
  | { readonly part: Omit<MobilePart, 'id'> }
  /** An entry that only a page of the history has, under the name of its list. */
  | { readonly mark: string; readonly entry: JsonRecord }
  | ToolStep
  /** "x done", "> running", "open": the whole list each time. */
  | { readonly plan: readonly string[]; readonly phase?: string }
  | AskStep
  | ChooseStep
  | SpawnStep
  /** What the assistant says it is doing. */
  | { readonly intent: string }
  | NoticeStep
  | TellStep
  | JobsStep
  | CompactStep
  | HoldStep
  /** The model service does not answer; after so many tries it does. */
  | { readonly retry: number }
  | FailStep;

/** What the player waits for: some time, or the user's answer to a request, for so long at most. */
export type Pause = { readonly ms: number } | { readonly request: string; readonly patience?: number };
