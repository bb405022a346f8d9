// Sends a prompt, or the first message of a new session, and lets one trouble meet it at one point of its way. Whatever that was,
// the computer has taken it once at most, its text is on the phone or with the computer, and the user sees which and can bring it to
// its end.
import { deepEqual, ok } from 'node:assert/strict';
import type { Generation } from '../../../sandbox/cloud/computers';
import type { FaultRule } from '../../../sandbox/wire/faults';
import { createStorageProcess, type StorageFault } from '../../../src/platform/storage-faults';
import { type Household, moveIn, writeDraft } from './household';

export const flows = ['prompt', 'first message'] as const;
export type Flow = (typeof flows)[number];

/** Sets the trouble up for the `point`th place; answers whether there was such a place once the flow is over. */
interface Trouble {
  readonly name: string;
  /** Whether no event tells the phone of what has arrived. */
  readonly isDeaf?: boolean;
  readonly storage?: { readonly fault: StorageFault; readonly kind: 'change' | 'read' };
  readonly line?: Omit<FaultRule, 'path' | 'method'>;
}

const atStorage = [
  { name: 'the app ends before a write', storage: { fault: 'end-before', kind: 'change' } },
  { name: 'the app ends after a write', storage: { fault: 'end-after', kind: 'change' } },
  { name: 'a write fails', storage: { fault: 'fail', kind: 'change' } },
  { name: 'a read fails', storage: { fault: 'fail', kind: 'read' } },
] as const satisfies readonly Trouble[];

const onLine = [false, true].flatMap((isDeaf): readonly Trouble[] => {
  const when = isDeaf ? ', and no event comes' : '';
  return [
    { name: `a request is lost${when}`, isDeaf, line: { lose: 'request' } },
    { name: `a reply is lost${when}`, isDeaf, line: { lose: 'reply' } },
    { name: `a reply never comes${when}`, isDeaf, line: { silent: true } },
    { name: `a request arrives twice${when}`, isDeaf, line: { repeat: true } },
  ];
});

export const troublesOnTheWay: readonly Trouble[] = [...atStorage, ...onLine];

/** The writes of each flow, in their order. */
const REQUESTS: Readonly<Record<Flow, readonly string[]>> = { prompt: ['/prompt'], 'first message': ['/agent/sessions', '/prompt'] };

const settings = { model: { providerId: 'dedide', modelId: 'tidewater-3' }, thinkingLevel: 'high' };

/** Writes and saves a draft. `send` presses the button, and answers whether the attempt is over. */
async function write(home: Household, flow: Flow, text: string) {
  const { state, session } = home;
  const isFirst = flow === 'first message';
  const { draft, isThere } = await (isFirst ? writeDraft(home, text, undefined, settings) : writeDraft(home, text, session));
  const send = () => {
    const sent = isFirst
      ? state().startPendingFirstMessage({ text, attachments: [], ...settings, draftHandoff: draft.draftHandoff })
      : state().sendPrompt(session, text, [], draft);
    let isSettled = false;
    const settle = () => {
      isSettled = true;
    };
    Promise.resolve(sent).then(settle, settle);
    return () => isSettled && !(isFirst && state().pendingFirstMessage?.status === 'creating');
  };
  return { send, isInComposer: isThere };
}

/** As long as the text is not with the computer, the user presses whatever the app offers. */
async function goOn(home: Household, flow: Flow, text: string): Promise<void> {
  const { state, session, shown, requestOf } = home;
  if (flow === 'prompt') {
    const [word] = shown(text);
    if (word === 'failed') void state().retryFailedPrompt(session, requestOf(text));
    else if (word === undefined) (await write(home, flow, text)).send();
    return;
  }
  const first = state().pendingFirstMessage;
  if (first === null) (await write(home, flow, text)).send();
  else if (first.status === 'error') void state().startPendingFirstMessage({ text, attachments: [], ...settings });
}

/** Answers false when the flow has no such point. */
async function meets(
  home: Household,
  flow: Flow,
  { isDeaf = false, storage, line }: Trouble,
  point: number,
  text: string,
): Promise<boolean> {
  const { world, clock, taken, saved, state } = home;
  let isOver = () => true;
  let count = 0;
  let isHit = false;
  const process = createStorageProcess(({ kind }) => {
    if (isOver() || kind !== storage?.kind || ++count !== point) return undefined;
    isHit = true;
    return storage.fault;
  });
  await home.restart(process);
  await home.open();
  if (isDeaf) await home.deafen();
  if (line !== undefined) {
    const path = REQUESTS[flow][point - 1];
    if (path === undefined) return false;
    world.faults.add({ ...line, method: 'POST', path, times: 1 });
    isHit = true;
  }
  const { send, isInComposer } = await write(home, flow, text);
  isOver = send();
  await clock.advance(8000);
  if (!isHit) return false;

  world.faults.clear();
  if (process.ended || point % 2 === 0) await home.restart();
  else world.lines.break();
  await clock.advance(5000);
  await home.open();
  await home.finish(state().reinjectOutbox(home.session));
  await clock.advance(5000);
  ok(taken(text) <= 1, 'it was taken twice');
  ok(home.shown(text).length === 0 || !(await isInComposer()), 'it shows, and stands in the composer as well');

  for (let tries = 0; tries < 4 && taken(text) === 0; tries++) {
    await goOn(home, flow, text);
    await clock.advance(8000);
  }
  deepEqual([taken(text), await saved()], [1, []]);
  if (flow === 'prompt') deepEqual(home.shown(text), ['there']);
  else ok(state().pendingFirstMessage === null || state().pendingFirstMessage?.status === 'ready');
  await home.finish(state().consumePendingFirstMessage());
  return true;
}

/** Lets the trouble meet the flow at its first point, then at the second, until there is none. Answers how many there were. */
export async function atEveryPoint(flow: Flow, trouble: Trouble, generation: Generation = 'modern'): Promise<number> {
  const home = await moveIn(generation);
  home.world.pace.speed = 50;
  for (let point = 1; ; point++) {
    try {
      if (!(await meets(home, flow, trouble, point, `第 ${point} 次`))) return point - 1;
    } catch (cause) {
      throw new Error(`${flow}: ${trouble.name}, at point ${point}`, { cause });
    }
  }
}
