// Prompts that are written and sent on the page of a session, some with a file, and all that this page offers while they are on their way.
// What the phone has kept is said once and whole, or stands where its user finds it; and what the page says of it is true.
import { sha256Hex } from '../../../lib/sha256';
import { requestIdOf } from '../../../src/components/conversation/session/session-notice';
import type { ChatRow } from '../../../src/features/control-plane/sessions/model/rows/chat-row';
import { heldRowMessageId } from '../../../src/features/control-plane/sessions/model/rows/row-cache';
import { openComposer } from '../../composer';
import { sampleBytes } from '../../sample-bytes';
import { openSession, type Day, type Person, type Use } from './day';

interface Written {
  readonly text: string;
  readonly by: Person;
  readonly computer: string;
  readonly session: string;
  /** The digest of the file that goes with it. */
  file?: string;
  /** The phone has it: from now on it may not be lost. */
  isKept: boolean;
  /** The user wants it back, and is told that it is. */
  back: 'no' | 'wanted' | 'done';
}

const isSaying = (text: string) => (row: ChatRow) =>
  row.kind === 'held' ? row.text === text : row.kind === 'user' && row.parts.some((part) => part.type === 'text' && part.text === text);

function fateOf(row: ChatRow) {
  if (row.kind !== 'user') return 'there';
  return row.unconfirmed === true ? 'unclear' : row.failed === true ? 'failed' : 'there';
}

export function prompts(day: Day): Use {
  const { world, clock, phone, user, begin, words, pick, upTo } = day;
  const all: Written[] = [];
  /** The user leaves a page before the next one shows, whatever still goes on there. */
  let leaveLast = () => undefined as void;
  const state = () => phone().state();
  const rows = () => state().activeSessionRows;
  const open = () => state().activeSessionId ?? '';
  const computer = () => world.computers.find(({ id }) => id === state().selectedDeviceId);

  /** Sends what stands in the box of the open session, or something new. */
  const send = async (hasFile = false) => {
    const by = user();
    const session = open() || state().conversations[0]?.id;
    const computerId = state().selectedDeviceId;
    if (by === undefined || session === undefined || computerId === null) return;
    if (open() === '') openSession(day, session);
    leaveLast();
    const { editor, told, picking, taken, inBox, send: press } = openComposer(phone(), session);
    leaveLast = editor.leave;
    await clock.advance(300);
    const { text: before, loading } = editor.store.getState();
    const { context } = editor.desk.props();
    // What could not be read is not written over.
    if (loading || context === null || told.length > 0) return;
    const text = before || words('话');
    const own = all.find((one) => one.text === text) ?? { text, by, computer: computerId, session, isKept: false, back: 'no' };
    if (!all.includes(own)) all.push(own);
    if (before === '') editor.write(text, text.length);
    const work = async () => {
      if (hasFile && before === '') {
        const bytes = sampleBytes(50_000 + upTo(200_000), text.length);
        taken.push([{ name: `${text}.pdf`, mime: 'application/pdf', bytes }]);
        await picking.pick('document', false);
        if (inBox().length > 0) own.file = sha256Hex(bytes);
      }
      await editor.desk.flush();
      own.isKept ||= (await phone().deps.drafts.loadComposerDraft(context.ownerKey, context.key))?.text === text;
      // Nobody presses on a page that is gone.
      if (leaveLast === editor.leave) await press();
    };
    void begin(text, work());
  };

  /** Who has sent something twice while the phone could not save may find it twice, and sends only one of them again. */
  const offers = () => {
    const texts = all.map(({ text }) => rows().filter(isSaying(text)));
    return texts.flatMap((same) => (same.some((row) => fateOf(row) === 'there') ? [] : same.slice(0, 1)));
  };
  const press = (row: ChatRow) => {
    const id = requestIdOf(row) ?? '';
    if (fateOf(row) === 'unclear') void begin(`asks after ${id}`, state().queryUnknownPrompt(open(), id));
    if (fateOf(row) !== 'failed') return;
    for (const one of all.filter(({ text }) => isSaying(text)(row))) one.back = 'no';
    void begin(`sends ${id} again`, state().retryFailedPrompt(open(), id));
  };
  const takeBack = () => {
    const held = rows().find(({ kind }) => kind === 'held');
    const own = held && all.find(({ text }) => isSaying(text)(held));
    const id = heldRowMessageId(held?.id ?? '');
    if (own === undefined || id === null) return;
    own.back = 'wanted';
    void begin(`takes ${own.text} back`, state().recallQueuedMessage(open(), id)).then((isDone) => {
      if (isDone) own.back = 'done';
    });
  };

  /** How the computer has it, in the conversation or behind it. */
  const found = ({ text, computer: id, session }: Written) => {
    const { items = [], queue = [] } = world.computer(id).engine.sessions.get(session) ?? {};
    return [
      ...items.filter(({ message }) => message.parts.some((part) => part.text === text)),
      ...queue.filter((one) => one.text === text),
    ];
  };

  const look = async ({ computer: id, session }: Written) => {
    if (state().selectedDeviceId !== id) await phone().finish(state().connectToDevice(id));
    openSession(day, session);
    await clock.advance(10_000);
    leaveLast();
    const { editor } = openComposer(phone(), session);
    await clock.advance(500);
    editor.leave();
    return editor.store.getState().text;
  };

  const judge = (one: Written, inBox: string) => {
    const { text, file, isKept, back } = one;
    const there = found(one);
    const shown = [...rows().filter(isSaying(text)).map(fateOf), ...(inBox === text ? ['in the box'] : [])];
    const isTrue =
      (shown.length <= 1 || shown.every((fate) => fate === 'failed')) && shown.every((fate) => (fate === 'there') === there.length > 0);
    const isSafe = there.length === 0 ? shown.length > 0 || !isKept || back !== 'no' : there.length === 1 && back !== 'done';
    const isWhole = file === undefined || there.every((item) => !('message' in item) || JSON.stringify(item).includes(file));
    return isTrue && isSafe && isWhole
      ? []
      : [
          `${text}${back === 'done' ? ', taken back,' : ''} is there ${there.length} times${isWhole ? '' : ' without its file'}, and shows: ${shown.join()}`,
        ];
  };

  return {
    acts: {
      'sends a prompt': () => send(),
      'sends another prompt': () => send(),
      'sends a file': () => send(true),
      'presses what a prompt offers': () => {
        if (offers().length > 0) press(pick(offers()));
      },
      'takes a prompt back': takeBack,
      'stops the assistant': () => {
        if (open() !== '') void begin('stops', state().stopGeneration(open()));
      },
      'another device sends a prompt': () => {
        if (computer()?.engine.sessions.get(open()) !== undefined) void computer()?.otherDevice.send(open(), words('别的'));
      },
      'the computer is in doubt': () => computer()?.engine.turns.doubtNext(pick([1000, 20_000])),
    },
    async check() {
      const broken: string[] = [];
      for (const { engine } of world.computers) engine.turns.doubtNext(0);
      const mine = all.filter(({ by }) => by === user());
      const placeOf = ({ computer: id, session }: Written) => `${id} ${session}`;
      for (const first of mine.filter((one, at) => mine.findIndex((other) => placeOf(other) === placeOf(one)) === at)) {
        const own = mine.filter((one) => placeOf(one) === placeOf(first));
        const inBox = await look(first);
        broken.push(...own.flatMap((one) => judge(one, inBox)));
        // What has failed goes out once the user wants it.
        for (const row of offers()) press(row);
        await clock.advance(20_000);
        for (const one of own.filter(({ text, isKept, back }) => text !== inBox && isKept && back === 'no'))
          if (found(one).length !== 1) broken.push(`${one.text}, sent again, is there ${found(one).length} times`);
      }
      return broken;
    },
  };
}
