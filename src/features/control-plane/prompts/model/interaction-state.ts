// What running sessions ask of the user, and how far their stopping has come.
import { entryOf, withEntry } from '../../../../../lib/records';
import type { Command, Locals } from '../../../../../lib/transition';
import type { SliceChange } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import type { InteractionData } from '../../core/state';
import { defineStateDomain, retiresPc } from '../../core/state-domain';
import type { Guard } from '../../core/state-domain';
import type { QuestionMultiDrive } from './question-multi-drive';
import { mergeStopEpisode } from './stop-episode';

export type InteractionChange = SliceChange<(typeof DOMAIN_FIELDS.interaction)[number]>;

/** A report of how far the stopping of session `id` has come; `value` is what the engine sent, if anything. */
export interface StopReport {
  readonly id: string;
  readonly value: unknown;
  /** A reply without an episode ends the chain of this phone's stops. */
  readonly clearWhenAbsent: boolean;
}

/** Names the stop before this one and the turn that it applies to. */
interface StopStart {
  readonly afterActionId: string | undefined;
  readonly ownerEpoch: number;
}

interface NewStop {
  readonly id: string;
  readonly actionId: string;
  readonly deliver: (start: StopStart) => void;
}

interface Intent {
  readonly change?: InteractionChange;
  readonly report?: StopReport | undefined;
  readonly stop?: NewStop;
}

interface Local {
  readonly leavesComputer: boolean;
  /** The session whose chain of stops has ended. */
  readonly ended?: string | undefined;
  readonly started?: { readonly stop: NewStop; readonly start: StopStart };
}

export const NOTHING_PENDING: InteractionData = {
  pendingPermissionsByConversation: {},
  pendingQuestionsByConversation: {},
  stopEpisodeBySessionId: {},
  stopRequestsBySessionId: {},
};

/** Merges a report into the episodes, and says whether it ends the session's chain of stops. */
function applyReport(episodes: InteractionData['stopEpisodeBySessionId'], { id, value, clearWhenAbsent }: StopReport) {
  const current = entryOf(episodes, id);
  const next = mergeStopEpisode(current, value);
  if (next === undefined || next === current) return { ended: clearWhenAbsent && (value === undefined || value === null) };
  return {
    patch: { stopEpisodeBySessionId: withEntry(episodes, id, next) },
    ended: next.count === 0 || current === undefined || next.ownerEpoch !== current.ownerEpoch,
  };
}

/** How long the computer may still ask what this phone has answered. */
const ANSWERED_MS = 10_000;

export function createInteractionState() {
  /** The last stop that this phone started, by session. */
  const lastStops = new Map<string, string>();
  /** When each question was answered. */
  const answered = new Map<string, number>();
  let series: QuestionMultiDrive | null = null;

  const forgetComputer = () => {
    lastStops.clear();
    answered.clear();
    series = null;
  };

  const domain = defineStateDomain<Intent, Local>()({
    name: 'interaction',
    fields: DOMAIN_FIELDS.interaction,
    resets: ['pc'],
    plan({ own, intent = {}, resets }) {
      const leavesComputer = retiresPc(resets);
      const base = leavesComputer ? NOTHING_PENDING : own;
      const changed = { ...(leavesComputer ? NOTHING_PENDING : {}), ...intent.change?.(base, {}) };
      const { stopEpisodeBySessionId: episodes, stopRequestsBySessionId: requests } = { ...base, ...changed };

      if (intent.stop !== undefined) {
        const { id } = intent.stop;
        const episode = entryOf(episodes, id);
        const before = leavesComputer ? undefined : lastStops.get(id);
        const start = { afterActionId: before ?? episode?.lastActionId, ownerEpoch: episode?.ownerEpoch ?? 0 };
        const patch = { ...changed, stopRequestsBySessionId: withEntry(requests, id, (entryOf(requests, id) ?? 0) + 1) };
        return { patch, local: { leavesComputer, started: { stop: intent.stop, start } } };
      }
      if (intent.report !== undefined) {
        const { patch, ended } = applyReport(episodes, intent.report);
        return { patch: { ...changed, ...patch }, local: { leavesComputer, ended: ended ? intent.report.id : undefined } };
      }
      return { patch: changed, local: { leavesComputer } };
    },
  });

  return {
    registration: domain.registration,
    /** Nobody asks for anything any more. */
    clear: () => domain.command({ change: () => NOTHING_PENDING }),
    /** With a report the episode is merged in the same transition. */
    update: (change: InteractionChange, guard?: Guard, report?: StopReport) => domain.command({ change, report }, guard),
    acceptedStop: (id: string, value: unknown, clearWhenAbsent = false, guard?: Guard) =>
      domain.command({ report: { id, value, clearWhenAbsent } }, guard),
    /** Counts a stop of this phone. `read` answers what to send with it, once the command is committed. */
    startStop(id: string, actionId: string, guard?: Guard): { readonly command: Command; readonly read: () => StopStart | undefined } {
      let started: StopStart | undefined;
      const deliver = (start: StopStart) => {
        started = start;
      };
      return { command: domain.command({ stop: { id, actionId, deliver } }, guard), read: () => started };
    },
    noteAnswered(questionId: string, now: number) {
      for (const [id, at] of answered) if (now - at >= ANSWERED_MS) answered.delete(id);
      answered.set(questionId, now);
    },
    forgetAnswered(questionId: string) {
      answered.delete(questionId);
    },
    isQuestionGuarded: (questionId: string, now: number) => now - (answered.get(questionId) ?? -Infinity) < ANSWERED_MS,
    /** The question that is being answered choice by choice. */
    series: () => series,
    setSeries(next: QuestionMultiDrive | null) {
      series = next;
    },
    applyLocal(locals: Locals) {
      const { leavesComputer, ended, started } = domain.localOf(locals) ?? {};
      if (leavesComputer === true) forgetComputer();
      if (ended !== undefined) lastStops.delete(ended);
      if (started === undefined) return;
      lastStops.set(started.stop.id, started.stop.actionId);
      started.stop.deliver(started.start);
    },
  };
}
