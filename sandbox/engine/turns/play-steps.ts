// Plays the steps of a turn into a session.
import { projectProviderError } from '../../../shared/agent-contract/provider-error';
import { compact, giveNotice, hold, reportJobs, retry, tell } from './notice-steps';
import { askForm, choose } from './question-steps';
import { createScribe, type OpenMessage, type Player } from './scribe';
import type { FailStep, Pause, Step } from './step';
import { runTool, spawnAgents, writePlan } from './tool-steps';

/** How a turn ended: with its last message still open, if there is one. */
export interface TurnEnd {
  readonly reason: 'completed' | 'error';
  /**
   * Null after an error, whose message is closed already, or when no message was open at the end.
   */
  readonly last: OpenMessage | null;
}

/** The caller waits as each pause says and hands in the answers. */
export type Turn = Generator<Pause, TurnEnd, unknown>;

/**
 * The key a step carries chooses its branch, and the first match wins, so a step with two of these
 * keys plays only the earlier one. Delegating with yield* passes pauses out and carries the
 * caller's answer back to the question that yielded it.
 */
export function* playSteps(steps: readonly Step[], player: Player): Turn {
  const { pen } = player;
  const scribe = createScribe(player);
  for (const step of steps) {
    if ('think' in step) yield* scribe.write('thinking', step.think);
    else if ('say' in step) yield* scribe.write('text', step.say);
    else if ('part' in step) scribe.add(step.part);
    else if ('mark' in step) pen.mark(step.mark, { id: player.makeId('e'), ...step.entry });
    else if ('run' in step) {
      // A tool that answers false skips the remaining steps, but the turn still counts as
      // completed.
      if (!(yield* runTool(step, player, scribe))) break;
    } else if ('plan' in step) yield* writePlan(step.plan, step.phase, player, scribe);
    else if ('ask' in step) yield* askForm(step, player, scribe);
    else if ('choose' in step) yield* choose(step, player, scribe);
    else if ('spawn' in step) yield* spawnAgents(step, player, scribe);
    else if ('intent' in step) pen.note({}, { type: 'session.activity', data: { intent: step.intent } });
    else if ('notice' in step) giveNotice(step, player);
    else if ('tell' in step) tell(step, player);
    else if ('jobs' in step) reportJobs(step, player);
    else if ('compact' in step) {
      // The summary goes in past the scribe. Without closing first, later text would go on in a
      // message that stands above the summary.
      scribe.settle();
      yield* compact(step, player);
    } else if ('hold' in step) yield* hold(step, player);
    else if ('retry' in step) yield* retry(step.retry, player);
    else {
      // A step that survives goes on after 400 ms, and later text opens a new message because this
      // one is closed.
      fail(step, player, scribe.close);
      if (step.survives !== true) return { reason: 'error', last: null };
      yield { ms: 400 };
    }
  }
  return { reason: 'completed', last: scribe.last() };
}

/**
 * The error needs a message to stand on, and close opens one if there is none. A type given by the
 * step replaces the projected one. With unnamed the message still carries the error, but the event
 * leaves out its id.
 */
function fail(step: FailStep, { pen }: Player, close: (fields: object) => string): void {
  const { fail: errorMessage, status: errorStatus, type, provider, unnamed = false } = step;
  const failed = { stopReason: 'error', errorMessage, errorStatus, provider };
  const error = { ...projectProviderError(failed, pen.read().model.providerId), ...(type === undefined ? {} : { fennErrorType: type }) };
  const messageId = close({ finishReason: 'error', error });
  pen.note({}, { type: 'session.error', data: { ...error, ...(unnamed ? {} : { messageId }) } });
}
