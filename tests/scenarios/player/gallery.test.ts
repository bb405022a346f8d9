/*
 * Checks that one prompt can bring up every kind of row the conversation has, with an old engine
 * and a new one, and that the app can read every question the engine's asking steps contain.
 * `watch` joins a lone session to a phone, answers whatever is asked while two minutes pass, and
 * collects what was on screen at any moment.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../../lib/manual-clock';
import { askingSteps } from '../../../sandbox/engine/turns/forms';
import { readAskDialogQuestions } from '../../../src/features/control-plane/prompts/model/ask/ask-dialog';
import { createLoneSession } from './lone-session';
import { createPhone } from './phone';
import { textOfRow } from './picture';

/** Plays one prompt into a phone that answers whatever it is asked. */
async function watch(prompt: string, isOld = false) {
  const clock = createManualClock();
  const phone = createPhone(clock);
  // Keeps rows that have vanished again, such as an answered permission. The kind is part of the
  // key, so a row that changes its kind counts under both.
  const seen = new Map<string, string>();
  const labels = new Set<string>();
  const look = () => {
    for (const row of phone.rows()) seen.set(`${row.kind} ${row.id}`, textOfRow(row));
    const status = phone.tailStatus();
    if (status !== null) labels.add(status.label);
  };
  const computer = createLoneSession({
    clock,
    isOld,
    hear(event) {
      if (phone.hear(event)) look();
    },
  });
  phone.read(computer.reading());
  computer.turns.send(computer.id, { text: prompt });
  for (let second = 0; second < 120; second++) {
    await clock.advance(1000);
    // Does nothing when no request is open. One answer a second goes to the first that waits,
    // permissions before questions.
    computer.answer({
      answers: [
        { id: 'when', selectedOptions: ['现在'] },
        { id: 'who', selectedOptions: ['客服'] },
      ],
    });
  }
  expect(computer.read().busy).toBe(false);
  phone.read(computer.reading());
  look();
  return { phone, labels, kinds: new Set([...seen.keys()].map((key) => key.split(' ')[0])), texts: [...seen.values()].join('\n') };
}

it.each([false, true])('the gallery shows every kind of row (old engine: %s)', async (isOld) => {
  const { kinds, labels } = await watch('陈列室', isOld);
  const all =
    'user assistant tool-group image-group image task-spawn subagent permission question todo compact compaction-summary notice job error held fallback';
  // Equality of sets works both ways: a missing kind fails, and so does a new one not listed
  // above.
  expect(kinds).toEqual(new Set(all.split(' ')));
  for (const label of ['正在布置陈列室', '第 2 次重试', '正在压缩上下文', '等待权限', '等待回答']) expect(labels).toContain(label);
});

const forms = Object.entries(askingSteps).flatMap(([name, step]) => ('ask' in step ? [[name, step.ask] as const] : []));

it.each(forms)('the app can read what is asked: %s', (_name, questions) => {
  expect(readAskDialogQuestions(questions)).toHaveLength(questions.length);
});
