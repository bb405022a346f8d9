// With which model and thinking level the computer starts what has no choice of its own, as the user reads it.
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
 * What the computer has said counts; a choice only on its way there, and until the computer has told of it. Where nobody knows what the
 * computer has, `own` does: what this phone has chosen last.
 */
export function shownDefaults(told: Told, own: ChatDefaults | null, chosen: ChosenDefaults | null, isSaving: boolean): ShownDefaults {
  const known = told === undefined || told.status === 'error' ? own : told;
  const isNewer = chosen !== null && (isSaving || chosen.before === told);
  return {
    selection: (isNewer ? chosen.selection : undefined) ?? known?.selection ?? null,
    thinkingLevel: (isNewer ? chosen.thinkingLevel : undefined) ?? known?.thinkingLevel ?? null,
  };
}
