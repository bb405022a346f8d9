// Fills an engine with the past: the same steps as live turns, played at once at their time.
import { HOUR } from '../../lib/clock';
import { createSeededRandom } from '../../lib/random';
import { choreStories } from './projects/chores';
import type { Project, Story } from './projects/project';
import type { SessionBook } from './sessions/session-book';
import type { Interactions } from './turns/interactions';
import { playSteps, type Turn as RunningTurn, type TurnEnd } from './turns/play-steps';
import type { Player } from './turns/scribe';
import type { Pause } from './turns/step';

interface SeedOptions {
  readonly book: SessionBook;
  readonly interactions: Interactions;
  readonly makeId: (prefix: string) => string;
  readonly picture: Player['picture'];
  readonly projects: readonly Project[];
  /** How many small sessions besides the told ones; undefined for as many as there are different ones. */
  readonly chores: number | undefined;
  /** Sets what time it is for everything that is written. */
  readonly setTime: (at: number) => void;
  /**
   * The end of the past: pass stops the running time here.
   */
  readonly now: number;
}

/** A turn that waits for the user: somebody has to go on with it. */
interface OpenTurn {
  readonly sessionId: string;
  readonly turn: RunningTurn;
  readonly pause: Pause;
}

/**
 * Plays the told stories first, then the small ones, and returns the turns that stopped at a
 * question without a prepared answer. Each keeps its running generator, so the caller can go on
 * from the same step.
 */
export function seed({ book, interactions, makeId, picture, projects, chores, setTime, now }: SeedOptions): readonly OpenTurn[] {
  const open: OpenTurn[] = [];
  // A fixed seed gives the same gaps in each run. All stories draw from it, so adding a turn
  // shifts the gaps of those after it.
  const mood = createSeededRandom(17);

  const tell = (path: string, { title, hoursAgo, turns, model = 'tidewater-3', marks = {} }: Story) => {
    let time = now - hoursAgo * HOUR;
    const pass = (ms: number) => {
      // Capped, so that a recent story with long pauses does not write into the future.
      time = Math.min(now, time + ms);
      setTime(time);
    };
    // The story before has left the clock at its own end, so it is set before the first id and
    // record are made.
    pass(0);
    const id = makeId('ses');
    book.add({ id, title, workspace: path, createdAt: time, model: { providerId: 'dedide', modelId: model }, thinkingLevel: 'high' });
    const pen = book.pen(id);
    for (const { user, steps, parts = [] } of turns) {
      const turnStartedAt = time;
      const message = {
        id: makeId('u'),
        sessionId: id,
        role: 'user',
        createdAt: time,
        parts: [{ id: 'p_0', kind: 'text', text: user }, ...parts],
      };
      pen.addMessage(message, false, { busy: true, turnStartedAt });
      // Prepared answers in the order of their steps; the loop takes one for each pause that is
      // not a mere wait.
      const answers = steps.flatMap((step) => ('answered' in step ? [step.answered] : []));
      const turn = playSteps(steps, { pen, interactions, makeId, picture, pieces: (text) => [text] });
      let step: IteratorResult<Pause, TurnEnd> = turn.next();
      while (step.done !== true) {
        if ('ms' in step.value) {
          pass(step.value.ms);
          step = turn.next();
          continue;
        }
        const answer = answers.shift();
        if (answer === undefined) {
          open.push({ sessionId: id, turn, pause: step.value });
          // Leaves the whole story, so its later turns and its marks are not written.
          return;
        }
        // The request is settled in the shared book before the generator resumes with the same
        // answer.
        interactions.answer(step.value.request, answer);
        step = turn.next(answer);
      }
      // Counted into the turn: waits of 2,000 ms give a duration of 3,500, unless now cuts it
      // short.
      pass(1500);
      const ended = {
        busy: false,
        turnStartedAt: null,
        terminal: { revision: pen.read().revision + 1, reason: step.value.reason, at: time },
      } as const;
      const turnTiming = { startedAt: turnStartedAt, endedAt: time, durationMs: time - turnStartedAt };
      const { last } = step.value;
      // Without a last message there is nothing to carry usage and timing, so only the session's
      // state changes.
      if (last === null) pen.change(ended);
      else pen.finishMessage(last.id, { ...last.usage, turnTiming }, ended);
      // The user's time before the next prompt: 70 seconds when mood gives 0.5.
      pass(20_000 + mood() * 100_000);
    }
    // Marks are timed from now, not from the running time. An id in the entry replaces the
    // generated one, and hoursAgo is taken out.
    for (const [list, entries] of Object.entries(marks))
      for (const { hoursAgo: age, ...entry } of entries)
        pen.mark(list, { id: makeId('e'), ...entry, ts: Math.round(now - Number(age) * HOUR) });
  };

  for (const { path, stories } of projects) for (const story of stories) tell(path, story);
  for (const { path, story } of choreStories(projects, chores)) tell(path, story);
  return open;
}
