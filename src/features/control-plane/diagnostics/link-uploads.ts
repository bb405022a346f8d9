// Sends what waits to the link service, at the pace that the service's answers allow.
//
//   taken ──▶ removed     refused (400, 409, 413) ──▶ removed, quarantined     unknown there (404) ──▶ pause of a day
//   too many (429) ──▶ pause until it says     anything else, no answer too ──▶ 30 s, then twice as long each time, up to an hour
import type { Clock } from '../../../../lib/clock';
import { chunkLinkRecords } from '../../../../shared/link-telemetry/link-batch';
import { LINK_SCHEMA, type LinkRecord } from '../../../../shared/link-telemetry/link-record';
import type { Alarm } from './alarm';
import type { LinkQueue } from './link-queue';
import type { AskLinkService, LinkCredentials, LinkReply } from './link-service';
import { backOffMs, nextUtc8Midnight, NOT_FOUND_PAUSE_MS, parseRetryAfter } from './model/upload-pace';

/** What has gathered while an upload was under way follows so much later. */
const NEXT_UPLOAD_AFTER_MS = 60_000;

interface LinkUploadsDeps {
  readonly clock: Clock;
  readonly queue: LinkQueue;
  readonly ask: AskLinkService;
  readonly credentials: () => LinkCredentials | null;
  /** For whom the phone works now, as a digest; empty for nobody. */
  readonly owner: () => string;
  readonly alarm: Alarm;
}

export function createLinkUploads({ clock, queue, ask, credentials, owner, alarm }: LinkUploadsDeps) {
  let underWay: AbortController | undefined;
  let isFirst = true;
  let failures = 0;
  let backOffUntil = 0;

  const pause = (ms: number) => {
    queue.pause(clock.wall() + ms);
    alarm.set(ms);
  };

  const post = async (
    login: LinkCredentials,
    records: readonly LinkRecord[],
    signal: AbortSignal,
  ): Promise<Pick<LinkReply, 'status' | 'headers'>> => {
    const body = JSON.stringify({ schema: LINK_SCHEMA, records });
    const headers = { 'Content-Type': 'application/json' };
    try {
      return await ask(login, { method: 'POST', path: '/link/v1/telemetry', headers, body, signal });
    } catch {
      return { status: 0, headers: {} };
    }
  };

  /** Answers whether the next batch may follow. */
  const send = async (login: LinkCredentials, records: readonly LinkRecord[], signal: AbortSignal): Promise<boolean> => {
    const { status, headers } = await post(login, records, signal);
    if (signal.aborted) return false;
    const now = clock.wall();
    if (status >= 200 && status <= 299) {
      failures = 0;
      queue.remove(records);
      return true;
    }
    if (status === 400 || status === 409 || status === 413) {
      queue.remove(records);
      queue.quarantine(records, now);
      return true;
    }
    if (status === 404) pause(NOT_FOUND_PAUSE_MS);
    else if (status === 429) pause(parseRetryAfter(headers['retry-after'], now) ?? nextUtc8Midnight(now) - now);
    else {
      const ms = backOffMs(failures++);
      backOffUntil = now + ms;
      alarm.set(ms);
    }
    return false;
  };

  const sendAll = async (login: LinkCredentials, current: string, evenExpired: boolean, signal: AbortSignal) => {
    for (const batch of chunkLinkRecords(queue.records)) {
      if (signal.aborted || owner() !== current || !queue.enabled) return;
      const now = clock.wall();
      const sound = batch.filter((record) => !queue.isQuarantined(record, now, evenExpired));
      if (sound.length === 0) queue.remove(batch);
      else if (!(await send(login, sound, signal))) return;
    }
  };

  return {
    /** One at a time. Never fails; what could not be sent waits. */
    async flush(): Promise<void> {
      const evenExpired = isFirst;
      isFirst = false;
      if (!queue.enabled || queue.length === 0) return;
      if (underWay !== undefined) {
        alarm.set(NEXT_UPLOAD_AFTER_MS);
        return;
      }
      const wait = Math.max(queue.pausedUntil, backOffUntil) - clock.wall();
      if (wait > 0) {
        alarm.set(wait);
        return;
      }
      const login = credentials();
      const current = owner();
      if (login === null || current === '') return;
      queue.keepOnly(current);
      queue.removePrivateScenarios();
      const controller = new AbortController();
      underWay = controller;
      try {
        await sendAll(login, current, evenExpired, controller.signal);
      } finally {
        if (underWay === controller) underWay = undefined;
      }
    },
    stop(): void {
      underWay?.abort();
      underWay = undefined;
    },
  };
}
