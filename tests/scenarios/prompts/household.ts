// A phone whose prompts can be followed from the composer to the computer.
import type { Generation } from '../../../sandbox/cloud/computers';
import { CONNECTION_COPY } from '../../../src/features/control-plane/core/copy/copy';
import { buildSnapshotOwner } from '../../../src/features/control-plane/core/snapshot-owner';
import { composerDraftKey } from '../../../src/features/control-plane/prompts/drafts/model/draft-key';
import { pendingDeliveryState } from '../../../src/features/control-plane/prompts/model/delivery-state';
import type { DraftSelection } from '../../../src/features/control-plane/prompts/model/draft-selection';
import type { ChatRow } from '../../../src/features/control-plane/sessions/model/rows/chat-row';
import type { StorageProcess } from '../../../src/platform/storage-faults';
import { connectedPhone, startPhone, type WholePhone } from '../../whole-phone';

const isSaying = (text: string) => (row: ChatRow) =>
  (row.kind === 'user' && row.parts.some((part) => part.type === 'text' && part.text === text)) ||
  (row.kind === 'held' && row.text === text);

function wordsOf(row: ChatRow): string {
  if (row.kind !== 'user') return 'waits';
  return row.unconfirmed === true ? 'unconfirmed' : row.failed === true ? 'failed' : (row.deliveryState ?? 'there');
}

/** A phone with a resting session open, on a computer whose program is as new as this. `ahead`: how far the phone's clock is. */
export async function moveIn(generation: Generation = 'modern', ahead = 0) {
  const home = await connectedPhone(generation === 'modern' ? { ahead } : { generation, ahead });
  const { clock, world, computer, kept, resting } = home;
  let { phone } = home;
  const [session = ''] = resting;

  /** How the first message of a new session stood, one word after the other. */
  let first: string[] = [];
  const watchFirst = () => {
    first = [];
    phone.host.store.subscribe(({ pendingFirstMessage: message }) => {
      const word = message === null ? '' : CONNECTION_COPY.zh.outbox[pendingDeliveryState(message)];
      if (word !== (first.at(-1) ?? '')) first.push(word);
    });
  };
  watchFirst();

  const open = async () => {
    await phone.finish(phone.state().setActiveSession(session));
    await phone.finish(phone.state().refreshConversation(session));
    await clock.advance(3000);
    world.log.clear();
  };
  await open();
  const state = () => phone.state();
  return {
    clock,
    world,
    computer,
    session,
    open,
    state,
    finish: <T>(work: Promise<T>) => phone.finish(work),
    phone: (): WholePhone => phone,
    send: (text: string) => phone.finish(state().sendPrompt(session, text)),
    /** What the user sees of a prompt, once for each row that shows it. */
    shown: (text: string) => state().activeSessionRows.filter(isSaying(text)).map(wordsOf),
    /** The id under which a prompt shows. */
    requestOf: (text: string) => state().activeSessionRows.find(isSaying(text))?.id.replace(/^opt_/, '') ?? '',
    /** How often each prompt has reached the computer. */
    arrivals: () => Object.values(world.log.perRequest({ method: 'POST' })),
    /** How often the computer has taken it. */
    taken: (text: string) =>
      computer.engine.sessions
        .all()
        .flatMap(({ items }) => items)
        .filter(({ message }) => message.role === 'user' && message.parts.some((part) => part.text === text)).length,
    saved: () => phone.deps.storage.loadOutbox(),
    texts: kept.texts,
    /** The user sets the phone's clock: so far ahead. */
    setClock(ahead: number) {
      kept.ahead = ahead;
    },
    first: () => first,
    /** No event reaches the phone any more. */
    async deafen() {
      world.faults.add({ path: '/agent/events', muteAfter: 2 });
      world.lines.break();
      await clock.advance(1000);
      world.log.clear();
    },
    /** The app ends in the middle of everything and is started again. */
    async restart(process?: StorageProcess, waitMs = 3000) {
      phone.host.dispose();
      phone = startPhone(world, clock, kept, process);
      watchFirst();
      await clock.advance(waitMs);
    },
  };
}
export type Household = Awaited<ReturnType<typeof moveIn>>;

/** What stands in the composer, saved as the composer does it. */
export async function writeDraft(
  { phone, state, finish }: Household,
  text: string,
  session?: string,
  chosen: DraftSelection = { model: null },
) {
  const { drafts } = phone().deps;
  const { runtimeConfig, accountUser, conversations } = state();
  const workspacePath = conversations.find(({ id }) => id === session)?.directory ?? runtimeConfig.workspacePath;
  const ownerKey = buildSnapshotOwner({ ...runtimeConfig, accountId: accountUser?.id ?? '', workspacePath });
  const key = composerDraftKey(session, workspacePath, ownerKey) ?? '';
  const content = { text, attachments: [], selection: { start: 0, end: 0 }, draftSelection: chosen };
  await finish(drafts.saveComposerDraft(ownerKey, key, content));
  const draftHandoff = await phone().answer(drafts.prepareDraftHandoff(ownerKey, key, content));
  let isSafe = false;
  const onDurable = () => {
    isSafe = true;
  };
  return {
    /** What the composer hands to `sendPrompt`. */
    draft: { draftHandoff, onDurable },
    isSafe: () => isSafe,
    isThere: async () => (await phone().deps.drafts.loadComposerDraft(ownerKey, key)) !== null,
  };
}
