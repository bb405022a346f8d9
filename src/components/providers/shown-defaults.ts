// The computer's default model and thinking level, as the user sees them.
import type { MobileCatalogDisplay, ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import type { ChatDefaults } from '../../features/control-plane/storage/chat-defaults';

type Told = MobileCatalogDisplay['defaults'] | undefined;

/** What the user has chosen, and what the computer had said before. */
export interface ChosenDefaults extends ChatDefaults {
  readonly before: Told;
}

interface ShownDefaults {
  readonly selection: ModelSelection | null;
  readonly thinkingLevel: string | null;
}

/**
 * What the computer has said counts. The user's choice counts while it is on its way there, and until the computer has told of it. `own`,
 * the last choice on this phone, counts when nobody knows what the computer has.
 */
export function shownDefaults(told: Told, own: ChatDefaults | null, chosen: ChosenDefaults | null, isSaving: boolean): ShownDefaults {
  const known = told === undefined || told.status === 'error' ? own : told;
  const isNewer = chosen !== null && (isSaving || chosen.before === told);
  return {
    selection: (isNewer ? chosen.selection : undefined) ?? known?.selection ?? null,
    thinkingLevel: (isNewer ? chosen.thinkingLevel : undefined) ?? known?.thinkingLevel ?? null,
  };
}
