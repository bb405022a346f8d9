// The thirteen owners of the store's fields, in the order in which a change is planned: each after those that it reads.
import type { Locals } from '../../../../lib/transition';
import { createCatalogState } from '../catalog/model/catalog-state';
import { createAccountState } from '../clients/model/account-state';
import { createDeviceState } from '../clients/model/device-state';
import { createConnectionState } from '../connection/model/connection-state';
import { createDiagnosticsState } from '../diagnostics/model/diagnostics-state';
import { createInteractionState } from '../prompts/model/interaction-state';
import { createPromptState } from '../prompts/model/prompt-state';
import { createMobileSyncState } from '../realtime/model/mobile-sync-state';
import { createConversationReadState } from '../sessions/model/conversation-read-state';
import { createWorkspaceState } from '../sessions/model/workspace-state';
import { createHydrationState } from './model/hydration-state';
import { createUiState } from './model/ui-state';

/** `cursorScope` answers whose events are being applied right now, or null. */
export function createStateDomains(cursorScope: () => string | null) {
  const domains = {
    account: createAccountState(),
    device: createDeviceState(),
    connection: createConnectionState(),
    hydration: createHydrationState(),
    diagnostics: createDiagnosticsState(),
    mobileSync: createMobileSyncState(cursorScope),
    workspace: createWorkspaceState(),
    ui: createUiState(),
    conversations: createConversationReadState(),
    interaction: createInteractionState(),
    catalog: createCatalogState(),
    prompt: createPromptState(),
  };
  const { device, mobileSync, workspace, conversations, ui, interaction } = domains;
  const withEffects = [device, mobileSync, workspace, conversations, ui, interaction];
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
