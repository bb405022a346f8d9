// Recognises, at every change of the store, whose data it shows: which account, computer, workspace, stream and session.
// Work for an owner that is left stops within the change.
import type { IdentityRule, Locals, TransitionContext } from '../../../../lib/transition';
import type { ProtocolProfile } from '../core/owner-keys';
import { createOwnerProjector, type OwnerProjection } from '../core/owner-projector';
import type { RuntimeData } from '../core/state';
import type { IdentityLayer } from '../core/state-domain';
import { GIVEN_UP, type GivenUpBy, type Resources, type Retirement } from './given-up';

type Context = TransitionContext<RuntimeData, IdentityLayer>;

interface StateIdentityDeps {
  /** Whether the computer speaks the newer protocol once a change with these local values is through. */
  readonly candidateProfile: (locals: Locals) => boolean;
  readonly resources: Resources;
}

const none: Locals = new Map();

export function createStateIdentity({ candidateProfile, resources }: StateIdentityDeps) {
  let logins = 0;
  const projectOwnerIdentity = createOwnerProjector();
  const profileOf = (locals: Locals): ProtocolProfile => (candidateProfile(locals) ? 'mobile-sync-v1' : 'mobile-slim');
  const ownersOf = (state: RuntimeData, locals = none) =>
    projectOwnerIdentity(state.runtimeConfig, state.accountUser?.id ?? null, profileOf(locals));

  const ownerRule = (layer: IdentityLayer, owner: keyof OwnerProjection): IdentityRule<RuntimeData, IdentityLayer> => ({
    layer,
    of: (state, locals) => ownersOf(state, locals)[owner],
  });

  return {
    /** Rises with every login, logout and end of a generation; work begun under an older value is dropped. */
    authentication: {
      read: () => logins,
      bump() {
        logins++;
      },
    },
    ownersOf,
    rules: [
      ownerRule('account', 'deviceChoiceOwner'),
      ownerRule('pc', 'pcCacheOwner'),
      ownerRule('workspace', 'workspaceSnapshotOwner'),
      ownerRule('realtimeScope', 'realtimeScope'),
      { layer: 'activeSession', of: ({ activeSessionId }) => activeSessionId },
    ] satisfies readonly IdentityRule<RuntimeData, IdentityLayer>[],

    /** Part of a commit: stops what works for an owner that the change leaves. */
    captureIdentityResources({ identities, local }: Context) {
      const changeOf = (layer: IdentityLayer) => identities.find((change) => change.layer === layer);
      const pc = changeOf('pc');
      const account = changeOf('account');
      const giveUp = (change: GivenUpBy, cause: Retirement['cause'] = 'owner') => {
        for (const name of GIVEN_UP[change]) resources.captureResource(name, { cause, nextPc: pc?.next ?? null });
      };

      if (account !== undefined && account.previous !== null) giveUp('login');
      if (pc !== undefined && pc.previous !== null) giveUp('computer');
      if (pc !== undefined) resources.captureResource('protection', { cause: 'owner', nextPc: pc.next });
      if (profileOf(local) !== profileOf(none)) giveUp('protocol', 'profile');
      else if (changeOf('realtimeScope') !== undefined) giveUp('scope');
      if (changeOf('activeSession') !== undefined) giveUp('session');
    },
  };
}
export type StateIdentity = ReturnType<typeof createStateIdentity>;
