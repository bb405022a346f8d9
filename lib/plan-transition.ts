// Works out what a change makes of the store: each domain plans its share on top of those before it. Where that changes an owner, all plan
// once more, until no owner changes any more.
import { CodedError } from './coded-error';
import type { Command, DomainRegistration, LayerChange, Locals, TransitionContext, TransitionOptions } from './transition';

/** A domain or a hook found that the change itself is wrong. */
class InvalidTransitionError extends CodedError {
  override name = 'InvalidTransitionError';
}

/** Every path belongs to exactly one domain. */
export function assertOwnership(domains: readonly DomainRegistration[], expected: readonly string[]): void {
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

/** Finds out what a change comes to, without touching anything. */
export function createPlanner<State extends object, Layer extends string>({ domains, identities }: TransitionOptions<State, Layer>) {
  const located = domains.map(({ fields, reads, ...domain }) => ({
    ...domain,
    own: fields.map(locate),
    reads: reads.map(locate),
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
        const path = domain.own.find((one) => one.name === name);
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
    pick(paths: readonly Path[]): Fields {
      const picked: Fields = {};
      for (const path of paths) picked[path.name] = read(path);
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
