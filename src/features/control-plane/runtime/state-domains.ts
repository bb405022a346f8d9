// The thirteen owners of the store's fields, in the order in which a change is planned: each after those that it reads.
import type { Locals } from '../../../../lib/transition';
import { createAccountState } from '../account/model/account-state';
import { createDeviceState } from '../account/model/device-state';
import { createCatalogState } from '../catalog/model/catalog-state';
import { createConnectionState } from '../connection/model/connection-state';
import { createDiagnosticsState } from '../diagnostics/model/diagnostics-state';
import { createInteractionState } from '../prompts/model/interaction-state';
import { createPromptState } from '../prompts/model/prompt-state';
import { createMobileSyncState } from '../realtime/model/mobile-sync-state';
import { createConversationReadState } from '../sessions/model/state/conversation-read-state';
import { createSessionReadModel } from '../sessions/model/state/read-model-state';
import { createWorkspaceState } from '../sessions/model/state/workspace-state';
import { createHydrationState } from './model/hydration-state';
import { createUiState } from './model/ui-state';

interface StateDomainDeps {
  /** The owner key of the chosen computer, or null. */
  readonly pcOwner: () => string | null;
  /** Wall time in milliseconds. */
  readonly now: () => number;
}

export function createStateDomains({ pcOwner, now }: StateDomainDeps) {
  const mobileSync = createMobileSyncState();
  const domains = {
    account: createAccountState(),
    device: createDeviceState(),
    connection: createConnectionState(),
    hydration: createHydrationState(),
    diagnostics: createDiagnosticsState(),
    mobileSync,
    workspace: createWorkspaceState(),
    ui: createUiState(),
    conversations: createConversationReadState(),
    sessions: createSessionReadModel({
      pcOwner,
      now,
      isModern: mobileSync.isModern,
      hasRealtimeConsumer: () => mobileSync.cursor() !== null,
    }),
    interaction: createInteractionState(),
    catalog: createCatalogState(),
    prompt: createPromptState(),
  };
  const { device, workspace, ui, sessions, interaction } = domains;
  const withEffects = [device, mobileSync, workspace, ui, sessions, interaction];
  return {
    ...domains,
    registrations: Object.values(domains).map(({ registration }) => registration),
    /** What the domains keep outside the store follows a written change. */
    applyLocal(locals: Locals) {
      for (const domain of withEffects) domain.applyLocal(locals);
    },
  };
}
export type StateDomains = ReturnType<typeof createStateDomains>;
