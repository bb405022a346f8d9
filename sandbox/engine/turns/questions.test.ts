/*
 * Plays one prompt that sets off the known kinds of question, and answers them over a phone's
 * requests until the turn ends. Each round advances the manual clock, fetches the open permissions
 * and questions, and answers what it finds; the answer lets the turn go on to its next step. The
 * same test runs on two computers that differ in which questions they ask. At the end it compares
 * the number of answers and the outcomes shown for the ask tool with what each computer should
 * give.
 */
import { expect, it } from 'vitest';
import { fieldsOf, listOf } from '../../../lib/json';
import { createManualClock } from '../../../lib/manual-clock';
import { createSeededRandom } from '../../../lib/random';
import type { AskDialogQuestion } from '../../../src/features/control-plane/prompts/model/ask/ask-dialog';
import { askDialogAnswerFromRows } from '../../../src/features/control-plane/prompts/model/ask/ask-dialog-answer';
import { projectAskToolResult } from '../../../src/features/control-plane/prompts/model/ask/ask-tool-result';
import type { PendingQuestion } from '../../../src/features/control-plane/prompts/model/pending-request';
import {
  normalizePendingPermission,
  normalizePendingQuestion,
} from '../../../src/features/control-plane/prompts/model/read-pending-request';
import { pickUpPhone } from '../../hand-phone';
import { createWorld } from '../../world';
import { askingSteps, needsForm } from './forms';

/** What somebody would answer who has little time: whatever is there, and the first of what must be chosen. */
function answerTo({ questions: [first], nativeAsk }: PendingQuestion): unknown {
  // Forms take one row per question, in the order asked. A field without a prepared answer keeps
  // its default, and flat makes a list of it whether it was one value or several.
  if (nativeAsk !== undefined) {
    const asked = nativeAsk as readonly AskDialogQuestion[];
    const given: Readonly<Record<string, readonly string[]>> = {
      name: ['晓禾'],
      day: ['2027-02-01'],
      shop: ['https://lantern.example'],
      paper: ['绢面'],
      when: ['现在'],
    };
    return askDialogAnswerFromRows(
      asked,
      asked.map(({ id, defaultValue = [] }) => given[id] ?? [defaultValue].flat()),
    );
  }
  // Traced for a question with several choices: nothing selected gives the first option, one
  // selected gives the second, two selected gives the done option. That makes three answers for
  // one step. A question without options gets the free text.
  if (first?.doneOption !== undefined && first.selectedOptions?.length === 2) return first.doneOption;
  return first?.options[first.selectedOptions?.length ?? 0]?.label ?? '春灯';
}

// The last column is the number of steps that get an answer. The first computer asks them all,
// less the one form that is left to time out; the second asks only those that need no form.
it.each([
  ['pc-studio', ['answered', 'answered', 'answered', 'timed_out'], Object.keys(askingSteps).length - 1],
  ['pc-attic', ['answered'], Object.values(askingSteps).filter((step) => !needsForm(step)).length],
])('%s asks in every way it knows, and goes on with each answer', async (computer, outcomes, ways) => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(2), chores: 0 });
  const phone = await pickUpPhone(world, computer);
  const { engine } = world.computer(computer);
  const { id } = fieldsOf((await phone.ask('POST', '/agent/sessions', { title: '问题' })).value) as { readonly id: string };
  await phone.ask('POST', `/agent/sessions/${id}/prompt`, { text: '每一种问题' });

  const pending = async <T extends { readonly sessionID: string }>(
    kind: string,
    read: (value: unknown) => T | null,
  ): Promise<readonly T[]> => {
    // A request the phone's reader cannot parse becomes null and fails the test here, before the
    // filter could hide it.
    const requests = listOf(fieldsOf((await phone.ask('GET', `/agent/${kind}`)).value)['requests']).map(read);
    expect(requests).not.toContain(null);
    return requests.filter((request): request is T => request?.sessionID === id);
  };
  let asked = 0;
  // At most 60 rounds of 2 seconds, two minutes of the clock. A turn that hangs leaves the loop
  // still busy and fails the check below.
  for (let round = 0; round < 60 && engine.sessions.get(id)?.busy === true; round++) {
    await clock.advance(2000);
    for (const permission of await pending('permissions', normalizePendingPermission)) {
      asked++;
      expect(Object.keys(permission.metadata)).toEqual(['command']);
      await phone.ask('POST', `/agent/permissions/${permission.id}`, { decision: 'allow' });
    }
    for (const question of await pending('questions', normalizePendingQuestion)) {
      // One of the forms goes by itself.
      if (question.questions[0]?.header.startsWith('5 秒') === true) continue;
      // Counted after the skip, so the form that times out is not among the answers.
      asked++;
      const answer = answerTo(question);
      expect((await phone.ask('POST', `/agent/questions/${question.id}`, { answer })).status).toBe(200);
    }
  }
  const session = engine.sessions.get(id);
  // Several options take an answer each, and one more to end.
  expect([session?.busy, session?.terminal?.reason, asked]).toEqual([false, 'completed', ways + 2]);
  // Outcomes stand in the order the tools were called, so moving a form in askingSteps changes the
  // expected list.
  const shown = session?.tools.flatMap(({ tool, args, result, status }) =>
    tool === 'ask' ? [projectAskToolResult(args, result, status).outcome] : [],
  );
  expect(shown).toEqual(outcomes);
});
