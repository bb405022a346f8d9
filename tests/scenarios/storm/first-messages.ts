// First messages of new sessions, sent from the home page and again from wherever it offers that: the computer has each once at most,
// and until then its text is on the phone.
import { homeStateOf } from '../../../src/components/home/home-state';
import { firstMessageOf } from '../../../src/components/home/send-first';
import { PENDING_ID } from '../../../src/features/control-plane/prompts/model/pending-first-message';
import type { WholePhone } from '../../whole-phone';
import type { Day, Use } from './day';

interface Written {
  readonly text: string;
  /** Where it is written. */
  readonly draft: readonly [ownerKey: string, key: string];
  /** The app has said that nothing can happen to it any more. */
  isSafe: boolean;
}

const linesOf = (text = '') => text.split('\n');

export function firstMessages({ world, words, phone, begin, clock }: Day): Use {
  const all: Written[] = [];
  /** The composer sends one thing at a time; with the app it is gone. */
  let sending: WholePhone | undefined;
  const state = () => phone().state();

  /** Sends what stands in the composer, or something new. */
  const send = async () => {
    if (homeStateOf(state()).selection === null) await state().refreshHomeModel();
    const { draft: place, selection } = homeStateOf(state());
    if (place === null || selection === null) return;
    const { drafts } = phone().deps;
    const draft = [place.ownerKey, place.key] as const;
    const text = (await drafts.loadComposerDraft(...draft))?.text ?? words('问');
    const lines = linesOf(text);
    all.push(...lines.filter((line) => all.every((one) => one.text !== line)).map((line) => ({ text: line, draft, isSafe: false })));
    const content = { text, attachments: [], selection: { start: 0, end: 0 }, draftSelection: selection };
    await drafts.saveComposerDraft(...draft, content);
    const handoff = await drafts.prepareDraftHandoff(...draft, content);
    await state().startPendingFirstMessage(firstMessageOf({ text, attachments: [], handoff }, homeStateOf(state()), place));
    for (const one of all) one.isSafe ||= lines.includes(one.text);
  };

  const press = () => {
    const { message } = homeStateOf(state());
    if (message?.fate === 'unclear') void begin('asks', state().queryUnknownPrompt(PENDING_ID, message.pending.clientRequestId));
    if (message?.fate !== 'kept') return;
    const { text, attachments, model, thinkingLevel, scope } = message.pending;
    void state().startPendingFirstMessage({ text, attachments, model, thinkingLevel, directory: scope.directory });
  };

  const said = () =>
    world.computers
      .flatMap(({ engine }) => engine.sessions.all().flatMap(({ items }) => items))
      .flatMap(({ message }) => (message.role === 'user' ? message.parts.flatMap(({ text }) => linesOf(text)) : []));

  return {
    acts: {
      'starts a session': async () => {
        if (sending === phone()) return;
        if (state().pendingFirstMessage?.status === 'ready') await phone().finish(state().consumePendingFirstMessage());
        const own = phone();
        sending = own;
        void begin('a first message', send()).then(() => {
          if (sending === own) sending = undefined;
        });
      },
      'presses what home offers': press,
    },
    async check() {
      for (let tries = 0; tries < 3; tries++) {
        press();
        await clock.advance(10_000);
      }
      const { storage, drafts } = phone().deps;
      const saved = (await storage.loadOutbox()).flatMap(({ text }) => linesOf(text));
      const broken = all.map(async ({ text, draft, isSafe }) => {
        const count = said().filter((line) => line === text).length;
        const isKept = saved.includes(text) || linesOf((await drafts.loadComposerDraft(...draft))?.text).includes(text);
        return count > 1 || (count === 0 && isSafe && !isKept) ? [`${text} was said ${count} times`] : [];
      });
      return (await Promise.all(broken)).flat();
    },
  };
}
