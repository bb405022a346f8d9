// Changes a store whose fields are divided among domains: all of a change or nothing, one change after another.
//
//   current? ─ plan ─ valid? ─ fence ─ write ─ local effects ─ releases
//
// Plans are pure, so they may run several times: a reset can depend on a domain that is planned later. Fences stop the
// work of a former owner before anybody sees the new state; what they hold is released after it.
import { abortError, CodedError } from './coded-error';

/** A domain or a hook found that the change itself is wrong. */
class InvalidTransitionError extends CodedError {
  override name = 'InvalidTransitionError';
}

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

function assertOwnership(domains: readonly DomainRegistration[], expected: readonly string[]): void {
  const owned = domains.flatMap(({ fields }) => fields);
  const wrong = [
    ...owned.filter((path, at) => owned.indexOf(path) !== at || !expected.includes(path)),
    ...expected.filter((path) => !owned.includes(path)),
  ];
  if (wrong.length > 0) throw new InvalidTransitionError(`transition_field_owner:${wrong.join(',')}`);
}

type Fields = Record<string, unknown>;

/** "config.address" is the member "address" of the field "config". */
interface Path {
  readonly name: string;
  readonly field: string;
  readonly member: string | undefined;
}

function locate(name: string): Path {
  const dot = name.indexOf('.');
  return dot < 0 ? { name, field: name, member: undefined } : { name, field: name.slice(0, dot), member: name.slice(dot + 1) };
}

function createPlanner<State extends object, Layer extends string>({ domains, identities }: TransitionOptions<State, Layer>) {
  const located = domains.map(({ fields, reads, ...domain }) => ({
    ...domain,
    own: new Map(fields.map((name) => [name, locate(name)])),
    reads: new Map(reads.map((name) => [name, locate(name)])),
  }));
  const names = new Set(domains.map(({ name }) => name));

  /** Plans every domain that has a command or must reset, each on top of those before it. */
  const planOnce = (before: State, commands: ReadonlyMap<string, Command>, changed: readonly LayerChange<Layer>[]) => {
    const local = new Map<string, unknown>();
    const draft = createDraft(before);
    for (const domain of located) {
      const command = commands.get(domain.name);
      const resets = changed.length === 0 ? changed : changed.filter(({ layer }) => domain.resets.includes(layer));
      if (command === undefined && resets.length === 0) continue;
      const plan = domain.plan({ own: draft.pick(domain.own), reads: draft.pick(domain.reads), intent: command?.intent, resets });
      for (const name of Object.keys(plan.patch)) {
        const path = domain.own.get(name);
        if (path === undefined) throw new InvalidTransitionError(`transition_foreign_field:${name}`);
        draft.write(path, (plan.patch as Fields)[name]);
      }
      if (plan.local !== undefined) local.set(domain.name, plan.local);
    }
    return { after: draft.state(), local };
  };

  const layerChanges = (before: State, after: State, local: Locals) => {
    const changes: LayerChange<Layer>[] = [];
    for (const rule of identities) {
      const previous = rule.of(before, none);
      const next = rule.of(after, local);
      if (previous !== next) changes.push({ layer: rule.layer, previous, next });
    }
    return changes;
  };

  return {
    plan(before: State, commands: readonly Command[]): TransitionContext<State, Layer> {
      const byDomain = new Map(commands.map((command) => [command.domain, command]));
      if (byDomain.size < commands.length || commands.some(({ domain }) => !names.has(domain)))
        throw new InvalidTransitionError('transition_commands_invalid');
      let changed: readonly LayerChange<Layer>[] = [];
      // Every pass that is not the last has changed a layer; more passes than layers means that resets undo each other.
      for (let pass = 0; pass <= identities.length + 1; pass++) {
        const { after, local } = planOnce(before, byDomain, changed);
        const found = layerChanges(before, after, local);
        const isStable =
          found.length === changed.length &&
          found.every(({ layer, next }, at) => changed[at]?.layer === layer && changed[at].next === next);
        if (isStable) return { before, after, commands, local, identities: found };
        changed = found;
      }
      throw new InvalidTransitionError('transition_layers_unstable');
    },
  };
}

const none: Locals = new Map();

/** A state being planned: reads see what was written, and the state that it began from stays as it is. */
function createDraft<State extends object>(before: State) {
  let after = before as Fields;
  const read = ({ field, member }: Path) => (member === undefined ? after[field] : (after[field] as Fields)[member]);

  return {
    pick(paths: ReadonlyMap<string, Path>): Fields {
      const picked: Fields = {};
      for (const path of paths.values()) picked[path.name] = read(path);
      return picked;
    },
    /** A member that becomes undefined is removed. */
    write(path: Path, value: unknown) {
      if (Object.is(read(path), value)) return;
      if (after === before) after = { ...after };
      const { field, member } = path;
      if (member === undefined) {
        after[field] = value;
        return;
      }
      const members = { ...(after[field] as Fields), [member]: value };
      if (value === undefined) delete members[member];
      after[field] = members;
    },
    state: () => after as State,
  };
}
