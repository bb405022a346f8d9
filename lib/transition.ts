// Changes a store whose fields are divided among domains: all of a change or nothing, one change after another.
//
//   current? ─ plan ─ valid? ─ fence ─ write ─ local effects ─ releases
//
// Plans are pure, so they may run several times: a reset can depend on a domain that is planned later. Fences stop the
// work of a former owner before anybody sees the new state; what they hold is released after it.
import { abortError, CodedError } from './coded-error';
import { assertOwnership, createPlanner } from './plan-transition';

/** A value that names an owner is about to change: an account, a computer, a session. */
export interface LayerChange<Layer extends string = string> {
  readonly layer: Layer;
  readonly previous: string | null;
  readonly next: string | null;
}

/** What a domain is asked to do, made by the domain itself. The guard decides when the change's turn comes. */
export interface Command<Domain extends string = string> {
  readonly domain: Domain;
  readonly intent: unknown;
  readonly guard?: (() => boolean) | undefined;
}

export type TransitionResult =
  | { readonly status: 'committed' }
  | { readonly status: 'stale' }
  | { readonly status: 'invalid'; readonly reason: string };

/** Nothing when the change is through. Throws the cancellation `code` when it came too late, else the reason of its refusal. */
export function requireCommitted(result: TransitionResult, code: string): void {
  if (result.status === 'stale') throw abortError(code);
  if (result.status === 'invalid') throw new CodedError(result.reason);
}

/** A domain as the engine sees it. */
export interface DomainRegistration {
  readonly name: string;
  readonly fields: readonly string[];
  readonly reads: readonly string[];
  readonly resets: readonly string[];
  readonly plan: (input: ErasedInput) => { readonly patch: object; readonly local?: unknown };
}

interface ErasedInput {
  readonly own: object;
  readonly reads: object;
  readonly intent: unknown;
  readonly resets: readonly LayerChange[];
}

/** New values of a domain's own fields; a field of another domain is a type error. */
export type Patch<Fields, Own extends keyof Fields> = { readonly [Field in Own]?: Fields[Field] } & {
  readonly [Field in Exclude<keyof Fields, Own>]?: never;
};

interface Declaration<
  Fields,
  Layer extends string,
  Intent,
  Local,
  Name extends string,
  Own extends keyof Fields,
  Read extends keyof Fields,
> {
  readonly name: Name;
  /** "config.address" names a member of a field that several domains share. */
  readonly fields: readonly Own[];
  /** Fields of domains that are registered earlier: their values after this very change. */
  readonly reads?: readonly Read[];
  readonly resets?: readonly Layer[];
  /** Runs for a command, and for a change of a layer named in `resets`. Must not touch anything. */
  readonly plan: (input: {
    readonly own: Readonly<Pick<Fields, Own>>;
    readonly reads: Readonly<Pick<Fields, Read>>;
    readonly intent: Intent | undefined;
    readonly resets: readonly LayerChange<Layer>[];
  }) => { readonly patch: Patch<Fields, Own>; readonly local?: Local | undefined };
}

interface Domain<Name extends string, Intent, Local> {
  readonly registration: DomainRegistration;
  command(intent: Intent, guard?: () => boolean): Command<Name>;
  /** What this domain's own plan has answered for a change. */
  localOf(locals: Locals): Local | undefined;
}

/** Answers the declarer of a domain that takes `Intent`s; `Fields` maps every path to the type of its value. */
export function defineDomain<Fields, Layer extends string, Intent, Local = never>() {
  return <const Name extends string, Own extends keyof Fields & string, Read extends keyof Fields & string = never>(
    declaration: Declaration<Fields, Layer, Intent, Local, Name, Own, Read>,
  ): Domain<Name, Intent, Local> => {
    const { name, fields, reads = [], resets = [], plan } = declaration;
    return {
      // The engine hands a plan exactly the fields that its declaration names.
      registration: { name, fields, reads, resets, plan: plan as unknown as DomainRegistration['plan'] },
      command: (intent, guard) => ({ domain: name, intent, guard }),
      localOf: (locals) => locals.get(name) as Local | undefined,
    };
  };
}

/** What each domain wants to happen outside the store, by the domain's name. */
export type Locals = ReadonlyMap<string, unknown>;

export interface TransitionContext<State, Layer extends string> {
  readonly before: State;
  readonly after: State;
  readonly commands: readonly Command[];
  readonly local: Locals;
  /** The layers that change. */
  readonly identities: readonly LayerChange<Layer>[];
}

export interface IdentityRule<State, Layer extends string> {
  readonly layer: Layer;
  /** The owner's name in a state; `locals` are those of the change that leads to it. */
  of(state: State, locals: Locals): string | null;
}

export interface Captures {
  /** Keeps a release until the store is written. It runs once, in ascending order of its first rank; without one, last. */
  add(release: Release, rank?: number): void;
}

/** A promise that it answers is not waited for; its failure is reported. */
type Release = () => unknown;
export type CommitPhase = 'release' | 'fault';

export interface TransitionOptions<State extends object, Layer extends string> {
  readonly domains: readonly DomainRegistration[];
  /** Every path; each must belong to exactly one domain. */
  readonly expectedFields: readonly string[];
  readonly identities: readonly IdentityRule<State, Layer>[];
  read(): State;
  /** Puts the new state in place of the old one. Not called when nothing changes. */
  set(state: State): void;
  current(): boolean;
  /** Answers the code of a rule that the new state breaks. */
  validate(change: { readonly before: State; readonly after: State }): string | null;
  fenceAndCapture(context: TransitionContext<State, Layer>, captures: Captures): void;
  applyLocal(context: TransitionContext<State, Layer>): void;
  /** The store may be half written. Stops everything at once; what it answers runs when the change has ended. */
  onCommitFault(error: unknown): () => void;
  /** A failure that leaves the change committed. */
  onError(error: unknown, phase: CommitPhase): void;
}

interface StateTransition {
  /** Does all its work within the call, unless another change is running: then it waits for its turn. */
  submit(...commands: readonly Command[]): Promise<TransitionResult>;
}

export function createStateTransition<State extends object, Layer extends string>(
  options: TransitionOptions<State, Layer>,
): StateTransition {
  assertOwnership(options.domains, options.expectedFields);
  const planner = createPlanner(options);
  const waiting: (() => void)[] = [];
  let running = false;

  const attempt = <T>(phase: CommitPhase, step: () => T): T | undefined => {
    try {
      return step();
    } catch (error) {
      options.onError(error, phase);
      return undefined;
    }
  };

  const release = (captured: ReadonlyMap<Release, number>) => {
    for (const [run] of [...captured].sort(([, a], [, b]) => (a === b ? 0 : a - b))) {
      const result = attempt('release', run);
      if (result instanceof Promise) {
        result.catch((error: unknown) => {
          options.onError(error, 'release');
        });
      }
    }
  };

  const commit = (commands: readonly Command[]): TransitionResult => {
    if (!options.current() || commands.some(({ guard }) => guard?.() === false)) return { status: 'stale' };
    const context = planner.plan(options.read(), commands);
    const fault = options.validate(context);
    if (fault !== null) return { status: 'invalid', reason: fault };

    const captured = new Map<Release, number>();
    const captures: Captures = {
      add(run, rank = Infinity) {
        if ((captured.get(run) ?? Infinity) === Infinity) captured.set(run, rank);
      },
    };
    try {
      options.fenceAndCapture(context, captures);
    } catch (error) {
      // What was stopped stays stopped, so it must not be held on to either.
      release(captured);
      throw error;
    }
    try {
      if (context.after !== context.before) options.set(context.after);
      options.applyLocal(context);
    } catch (error) {
      const finish = attempt('fault', () => options.onCommitFault(error));
      release(captured);
      if (finish !== undefined) attempt('fault', finish);
      throw error;
    }
    release(captured);
    return { status: 'committed' };
  };

  return {
    submit: (...commands) =>
      new Promise((resolve, reject) => {
        waiting.push(() => {
          try {
            resolve(commit(commands));
          } catch (error) {
            reject(error as Error);
          }
        });
        if (running) return;
        running = true;
        for (let next = waiting.shift(); next !== undefined; next = waiting.shift()) next();
        running = false;
      }),
  };
}
