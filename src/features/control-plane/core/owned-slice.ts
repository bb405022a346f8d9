// A domain of the store with a single command: the caller hands in a function that answers the changed fields.
import type { Command, DomainRegistration } from '../../../../lib/transition';
import type { DataFields, DataPath } from './state';
import { defineStateDomain } from './state-domain';
import type { DataPatch, Guard, IdentityChange, IdentityLayer } from './state-domain';

type Values<Path extends DataPath> = Readonly<Pick<DataFields, Path>>;

/** Called when the change is planned, with the fields as they then stand. Must not touch anything. */
export type SliceChange<Own extends DataPath, Read extends DataPath = never> = (own: Values<Own>, reads: Values<Read>) => DataPatch<Own>;

interface OwnedSlice<Name extends string, Own extends DataPath, Read extends DataPath = never> {
  readonly registration: DomainRegistration;
  update(change: SliceChange<Own, Read>, guard?: Guard): Command<Name>;
}

interface OwnedSliceDeclaration<Name extends string, Own extends DataPath, Read extends DataPath> {
  readonly name: Name;
  readonly fields: readonly Own[];
  readonly reads?: readonly Read[];
  readonly resets?: readonly IdentityLayer[];
  readonly reset?: (resets: readonly IdentityChange[], own: Values<Own>) => DataPatch<Own>;
}

export function createOwnedSlice<const Name extends string, Own extends DataPath, Read extends DataPath = never>(
  declaration: OwnedSliceDeclaration<Name, Own, Read>,
): OwnedSlice<Name, Own, Read> {
  const { reset, ...shape } = declaration;
  const domain = defineStateDomain<SliceChange<Own, Read>>()({
    ...shape,
    plan({ own, reads, intent, resets }) {
      const cleared = resets.length > 0 ? reset?.(resets, own) : undefined;
      const base = { ...own, ...cleared };
      return { patch: { ...cleared, ...intent?.(base, reads) } };
    },
  });
  return { registration: domain.registration, update: domain.command };
}
