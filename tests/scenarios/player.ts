// Plays a session into a phone and prints what its user would see after every step.
import assert from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { canonicalUserMessageId } from '../../lib/sha256';
import { addOptimisticUser, bindOptimisticUser } from '../../src/features/control-plane/sessions/model/projection/optimistic-user';
import { createLoneSession } from './player/lone-session';
import { createPhone } from './player/phone';
import { lineOfProjection, lineOfRow, lineOfStatus, lineOfUsage, textOfRow } from './player/picture';
import { type Act, type PlayerScript, scripts } from './player/scripts';
import type { Scenario } from './scenario';

/**
 * Runs the acts against a phone and a lone session on one manual clock, looking after each change.
 * In the end a second phone reads the session once and must show the same rows, unless the script
 * is transient.
 */
async function play({ acts, isOld = false, isTransient = false }: PlayerScript, say: (line: string) => void): Promise<void> {
  const clock = createManualClock();
  const start = clock.wall();
  const phone = createPhone(clock);
  const sent: string[] = [];
  let isAway = false;
  let shown = phone.rows();
  const known = { projection: '', status: '', usage: '' };

  // Prints what changed since the last look. Rows are compared as objects, not by content: a known
  // id with a new object gets "~", a new id "+", a vanished one "-". This works because the
  // phone's row cache hands out unchanged rows again.
  const look = (what: string) => {
    const rows = phone.rows();
    const before = new Map(shown.map((row) => [row.id, row]));
    const gone = shown.filter(({ id }) => !rows.some((row) => row.id === id));
    const lines = rows.filter((row) => before.get(row.id) !== row).map((row) => `${before.has(row.id) ? '~' : '+'} ${lineOfRow(row)}`);
    lines.push(...gone.map((row) => `- ${lineOfRow(row)}`));
    shown = rows;
    const now = {
      projection: lineOfProjection(phone.projection),
      status: lineOfStatus(phone.tailStatus()),
      usage: lineOfUsage(phone.usageLine()),
    };
    for (const name of ['projection', 'status', 'usage'] as const) {
      if (now[name] !== known[name]) lines.push(`  ${name.padEnd(18)} ${now[name]}`);
      known[name] = now[name];
    }
    say(`\n${((clock.wall() - start) / 1000).toFixed(2).padStart(7)} s  ${what}`);
    for (const line of lines) say(`           ${line}`);
    // What was said stays, and from the tap on "send" on a prompt shows, and it shows once.
    assert.deepEqual(
      gone.filter(({ kind }) => kind === 'user' || kind === 'assistant'),
      [],
    );
    const texts = rows.filter(({ kind }) => kind === 'user' || kind === 'held').map(textOfRow);
    // Compares beginnings, so no prompt in a script may repeat another or be the start of one:
    // after "fix" and "fix it", "fix" would be found twice.
    for (const text of sent) assert.equal(texts.filter((other) => other.startsWith(text)).length, 1, `"${text}" shows once`);
  };

  const computer = createLoneSession({
    clock,
    isOld,
    hear(event) {
      // Events are dropped while the phone is away, not kept for later; the reading on its return
      // has to make up for them.
      if (!isAway && phone.hear(event)) look(event.type);
    },
  });
  phone.read(computer.reading());

  const run = async (act: Act): Promise<void> => {
    if ('send' in act) {
      const { send: text, queue } = act;
      const localId = `prompt-${sent.push(text)}`;
      // Worked out before the prompt goes off, because the computer's events arrive while `send`
      // is still running. With the expected id the projection can match them to the row already
      // shown.
      const expectedMessageId = canonicalUserMessageId(computer.id, localId);
      phone.change((projection) => addOptimisticUser(projection, { localId, text, ts: clock.wall(), expectedMessageId }));
      look(`the user sends “${text}”`);
      const { messageId } = computer.turns.send(computer.id, { text, clientRequestId: localId, ...(queue && { queue }) });
      // False when those events have bound the row already; then there is nothing new to look at.
      if (phone.change((projection) => bindOptimisticUser(projection, localId, messageId))) look('the computer has the prompt');
    } else if ('answer' in act) computer.answer(act.answer);
    else if ('wait' in act) await clock.advance(act.wait);
    else if ('restart' in act) {
      // Set before the restart, so that the phone hears nothing of it. Only an `away` act ends the
      // absence, so a script needs one after this.
      isAway = true;
      computer.restart();
    } else {
      isAway = true;
      await clock.advance(act.away);
      isAway = false;
      phone.read(computer.reading());
      look('the phone is back and reads the session');
    }
  };
  for (const act of acts) await run(act);

  say('\nThe conversation in the end:\n');
  for (const row of phone.rows()) say(`  ${lineOfRow(row)}`);
  say(`\n  ${lineOfStatus(phone.tailStatus())}`);
  if (isTransient) return;
  const fresh = createPhone(clock);
  fresh.read(computer.reading());
  // Permission rows are left out on the side of the watched phone alone: a fresh phone that showed
  // one would fail the comparison.
  const isKnownToAll = (line: string) => !line.startsWith('permission');
  assert.deepEqual(phone.rows().map(lineOfRow).filter(isKnownToAll), fresh.rows().map(lineOfRow), 'another phone shows the same');
}

export const scenario: Scenario = {
  about: `a session as its user sees it, step by step: player -- ${Object.keys(scripts).join(' | ')}`,
  async run({ say, words: [name] }) {
    const chosen = name === undefined ? undefined : scripts[name];
    if (chosen !== undefined) {
      await play(chosen, say);
      return;
    }
    // An unknown name ends here with the list of scripts. Without a name all of them are played in
    // silence, for their assertions.
    assert.equal(name, undefined, `the scripts are: ${Object.keys(scripts).join(', ')}`);
    for (const [title, script] of Object.entries(scripts)) {
      await play(script, () => undefined);
      say(`${title.padEnd(12)}${script.about}`);
    }
  },
};
