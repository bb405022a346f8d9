import { DEFAULT_REQUEST_TIMEOUT_MS } from '../../../../../lib/request-budget';

/** How long each step of opening a data channel may take. */
export const RTC_WAITS = {
  /** Credentials and peer connection, until the offer is sent. */
  setupMs: DEFAULT_REQUEST_TIMEOUT_MS,
  answerMs: 4000,
  /** The reply to a late candidate, from the first exchange on. */
  updateReplyMs: 10_000,
  /** From the answer until the channel is open. */
  channelOpenMs: 10_000,
} as const;

/** Late candidates travel while the channel opens, so they take no time of their own. */
export const RTC_ATTEMPT_MAX_MS = RTC_WAITS.setupMs + RTC_WAITS.answerMs + RTC_WAITS.channelOpenMs;
