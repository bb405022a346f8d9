// Recognises, at every change of the store, whose data it shows: which account, computer, workspace, stream and session.
// Work for an owner that is left stops within the change.
import type { IdentityRule, Locals, TransitionContext } from '../../../../lib/transition';
import type { ProtocolProfile } from '../core/owner-keys';
import { createOwnerProjector, type OwnerProjection } from '../core/owner-projector';
import type { RuntimeData } from '../core/state';
import type { IdentityLayer } from '../core/state-domain';
import type { ResourceName, Resources, Retirement } from './resources';

type Context = TransitionContext<RuntimeData, IdentityLayer>;

/** What works with one computer, whoever asks for the change. */
export const DEVICE_RESOURCES: readonly ResourceName[] = ['recovery', 'link', 'read', 'access', 'source', 'consumer', 'rtc', 'lan'];

interface StateIdentityDeps {
  /** Whether the computer speaks the newer protocol once a change with these local values is through. */
  readonly candidateProfile: (locals: Locals) => boolean;
  readonly resources: Resources;
}

const none: Locals = new Map();

export function createStateIdentity({ candidateProfile, resources }: StateIdentityDeps) {
  let logins = 0;
  const project = createOwnerProjector();
  const profileOf = (locals: Locals): ProtocolProfile => (candidateProfile(locals) ? 'mobile-sync-v1' : 'mobile-slim');
  const ownersOf = (state: RuntimeData, locals = none) => project(state.runtimeConfig, state.accountUser?.id ?? null, profileOf(locals));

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
      const capture = (names: readonly ResourceName[], cause: Retirement['cause'] = 'owner') => {
        for (const name of names) resources.capture(name, { cause, nextPc: pc?.next ?? null });
      };
      const leavesPc = pc !== undefined && pc.previous !== null;

      if (leavesPc || (account !== undefined && account.previous !== null)) capture(DEVICE_RESOURCES);
      if (pc !== undefined) capture(['owner-protection']);
      if (leavesPc) capture(['model', 'sync', 'interaction']);
      const newProfile = profileOf(local) !== profileOf(none);
      if (newProfile || changeOf('realtimeScope') !== undefined) capture(['consumer', 'model']);
      if (newProfile) capture(['source'], 'profile');
      if (changeOf('activeSession') !== undefined) capture(['read', 'opening-stream']);
    },
  };
}
export type StateIdentity = ReturnType<typeof createStateIdentity>;
