// The assistant asks its user, and goes on with the answer.
import { isText, listOf } from '../../../lib/json';
import { askResult } from './ask-result';
import type { Player, Scribe } from './scribe';
import type { AskStep, ChooseStep, Pause } from './step';

const DONE = '✔ Done selecting';
const SKIPPED = '用户跳过了这个问题';
/** Phones send the form themselves when the time is up; without a phone the engine does. */
const GRACE_MS = 3000;

export function* askForm({ ask, timeout }: AskStep, { pen, interactions }: Player, scribe: Scribe): Generator<Pause, void, unknown> {
  const toolCallId = yield* scribe.call('ask', ask[0]?.question ?? '', { questions: ask });
  const request = interactions.requestAnswer(pen.read().id, toolCallId, ask, timeout);
  const answer = yield { request, ...(timeout === undefined ? {} : { patience: timeout + GRACE_MS }) };
  // Plain questions are told as they were left, with nothing chosen. The fields of a form always hold something.
  const isLeft = answer === null && ask.some(({ control }) => control !== undefined);
  pen.endTool(toolCallId, isLeft ? { status: 'error', error: SKIPPED } : { status: 'success', result: askResult(ask, answer) });
}

const chosenIn = (answer: unknown): readonly string[] => (isText(answer) ? [answer] : listOf(answer).filter(isText));

export function* choose(step: ChooseStep, { pen, interactions }: Player, scribe: Scribe): Generator<Pause, void, unknown> {
  const { choose: title, body = '', from = [], several = false } = step;
  const toolCallId = yield* scribe.call('choose', title, {});
  const { id } = pen.read();
  const facts = { kind: from.length === 0 ? 'input' : 'select', body, multi: several, askIdentity: { toolCallId } };
  const selected = new Set<string>();
  /** Several are chosen one at a time, each put in or out, until the user is done. */
  const question = () =>
    several
      ? {
          title: selected.size === 0 ? title : `(${selected.size} selected) ${title}`,
          options: [...from, { label: DONE }],
          doneOption: DONE,
          selectedOptions: [...selected],
        }
      : { title, options: from };
  let given: readonly string[];
  let answer: unknown;
  do {
    answer = yield { request: interactions.requestChoice(id, { ...facts, ...question() }) };
    given = chosenIn(answer);
    for (const label of given) if (label !== DONE && !selected.delete(label)) selected.add(label);
  } while (several && answer !== null && !given.includes(DONE));
  yield { ms: 150 };
  const result = [...selected].join('、');
  pen.endTool(toolCallId, answer === null ? { status: 'error', error: SKIPPED } : { status: 'success', result });
}
