// The offer goes to the computer and its answer comes back, through the cloud server or another way.
import type { Clock } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, textOr, type JsonRecord } from '../../../../lib/json';
import { RequestBudget } from '../../../../lib/request-budget';
import type { PeerConnection } from '../../../platform/peer-connection/port';
import { RTC_WAITS } from '../connection/model/rtc-waits';
import type { ChannelAttempt } from './channel-attempt';
import { computerPath, postToCloud, type CloudAccess } from './cloud-access';
import { ICE_GATHER_MAX_MS, whenGathered } from './gather-candidates';
import { signalReply } from './model/signal-reply';
import type { TrickleUpdate } from './trickle';

/** The label of a second channel, for uploads. */
export const RTC_BULK_CHANNEL = 'orvo-bulk-v1';

/** Brings an offer or an update to the computer and answers its reply; fails when the computer refuses. */
export type SendSignal = (body: object, limitMs: number, signal: AbortSignal) => Promise<unknown>;

export interface Exchange {
  readonly answer: JsonRecord;
  /** Tells of more ways to reach this phone; undefined when the computer wants to know them all at once. */
  readonly sendUpdate?: (update: TrickleUpdate, time: RequestBudget) => Promise<unknown>;
}

export const overCloud =
  (access: CloudAccess, clock: Clock): SendSignal =>
  async (body, limitMs, signal) => {
    const budget = new RequestBudget(clock, limitMs, [signal]);
    try {
      return signalReply(await postToCloud(access, computerPath(access, '/rtc/offer'), body, limitMs, budget));
    } finally {
      budget.dispose();
    }
  };

export async function exchangeOffer(
  connection: PeerConnection,
  send: SendSignal,
  clock: Clock,
  attempt: ChannelAttempt,
): Promise<Exchange> {
  const { access, budget, iceId, probe, searching, ticket } = attempt;
  const sender = { lan_ticket: ticket, phone_device_id: access.phoneId, ice_id: iceId };
  const offer = async (sdp: string): Promise<JsonRecord> => {
    const sentAt = probe.now();
    const abilities = { attempt_id: probe.attemptId, rtc_bulk_channel: RTC_BULK_CHANNEL, rtc_medium_push: true };
    const answer = fieldsOf(await send({ offer_sdp: sdp, rtc_commit: true, ...sender, ...abilities }, RTC_WAITS.answerMs, searching));
    budget.remaining();
    if (textOr(answer['answer_sdp'], '') === '') throw codedError('signal_without_answer');
    probe.signal(sentAt, answer['timings']);
    return answer;
  };

  const offered = connection.localSdp;
  const answer = await offer(offered);
  if (answer['ice_id'] === iceId) {
    const update = { offer_sdp: 'trickle-update', ...sender, ice_update: true };
    const sendUpdate = ({ candidates, seq, complete }: TrickleUpdate, time: RequestBudget) =>
      send({ ...update, ice_candidates: candidates, ice_candidate_seq: seq, ice_complete: complete }, time.remaining(), time.signal);
    return { answer, sendUpdate };
  }
  await budget.run(() => whenGathered(connection, clock, ICE_GATHER_MAX_MS, searching));
  return { answer: connection.localSdp === offered ? answer : await offer(connection.localSdp) };
}
