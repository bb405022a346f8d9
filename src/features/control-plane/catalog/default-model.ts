// With which model and thinking level the computer starts what has no choice of its own. The phone remembers the user's choice too, for
// its own chats; it counts there whatever becomes of it on the computer.
import { codedError } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { fieldsOf, isRecord, present } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { ChatDefaults } from '../storage/chat-defaults';

export function createDefaultModel({ deps: { storage }, cacheOwner }: Core, ask: Ask<'computer' | 'catalog'>) {
  /** All settings go back at once: two changes side by side would undo each other. */
  const inTurn = createSerialQueue();
  return {
    loadChatDefaults: storage.loadChatDefaults,

    async changeDefaults(choice: ChatDefaults): Promise<void> {
      const owner = cacheOwner();
      const { take, isCurrent } = startJob(() => cacheOwner() === owner, 'catalog_owner_changed');
      take(await storage.saveChatDefaults(choice));
      const write = async () => {
        const reading = lastingRead(
          () => ask.computer.read((calls) => calls.getAgentSettings()),
          () => !isCurrent(),
        );
        const settings: unknown = take(await reading);
        // Writing them back would wipe what the computer has.
        if (!isRecord(settings)) throw codedError('agent_settings_invalid');
        const { selection, thinkingLevel } = choice;
        const defaultModel = selection && `${selection.providerId}/${selection.modelId}`;
        const chosen = present({ defaultModel, defaultThinkingLevel: thinkingLevel });
        const dedide = { ...fieldsOf(settings['dedide']), ...chosen };
        const find = async () => {
          const now = fieldsOf(fieldsOf(await ask.computer.read((calls) => calls.getAgentSettings()))['dedide']);
          const isTaken = Object.entries(chosen).every(([name, value]) => now[name] === value);
          return isTaken || undefined;
        };
        // The settings go back as they came, but for this one block.
        take(await ask.computer.write<unknown>((calls) => calls.putAgentSettings({ ...settings, dedide }), find));
      };
      take(await inTurn.run(write));
      // The choice has been taken. Contents that cannot be read now come with the next event.
      take(await ask.catalog.changed('settings').catch(() => undefined));
    },
  };
}
