// The one open line on which the computer tells what happens.
//
// A line that ends by itself is told to `recovery.lineEnded`, which opens the next one or looks for another road; a silent one
// is a reason to `recovery.request`.
import { codedError, isAbort } from '../../../../lib/coded-error';
import type { RequestBudget } from '../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { DataChannelTransport } from '../clients/engine-transports';
import { requestContext } from '../connection/model/request-context';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createCursorKeeper } from './keep-cursor';
import { liveFacts } from './live-facts';
import { openRealtimeStream, type LineHandlers } from './open-realtime-stream';
import type { RealtimeCursor } from './realtime-cursor';
import { savedSession } from './session-copies';
import { openStandbyLine } from './standby-line';
import { createLineWatch } from './watch-line';

interface Stream {
  /** Opens a line from the ledger's cursor on, in place of the present one. Settles with the first sign of life on it. */
  open(budget?: RequestBudget): Promise<void>;
  /** Whether the present line leads to the open session and has spoken since it was opened. */
  isHealthy(): boolean;
  /** A second line over a channel that will be the road; null when the events cannot go on there without a gap. */
  prepareRtc(
    channel: DataChannelTransport,
    bootstrap: MobileBootstrap | null,
    budget: RequestBudget,
  ): Promise<PreparedStandbyStream | null>;
}

export interface PreparedStandbyStream {
  /** Within the commit that changes the road: takes the place of the present line. */
  takeOver(): void;
  /** It is not wanted any more. Afterwards nothing happens. */
  close(): void;
}

interface Line {
  /** Where it leads. */
  readonly key: string;
  readonly cursor: RealtimeCursor;
  readonly close: () => void;
  isAlive: boolean;
}

function hasSpoken({ consumer }: RealtimeCursor): boolean {
  const { lastHeartbeat, lastBaseline } = consumer.status();
  return (lastHeartbeat ?? lastBaseline) !== undefined;
}

export function createStream(
  core: Core,
  ask: Ask<'link' | 'computer' | 'checkpoints' | 'ledger', 'recovery' | 'conversations' | 'readiness'>,
): Stream {
  const { cacheOwner, clock, deps, domains, eventScope, log, read, resources, submit } = core;
  const { connection, mobileSync } = domains;
  const watch = createLineWatch(core, ask);
  let present: Line | undefined;

  const end = () => {
    const left = present;
    present = undefined;
    return left?.close;
  };
  resources.provide('stream', end);

  /** On newer computers a line tells everything of one session, and of the others only that something has happened. */
  const keyOfNow = (activeSessionId = read().activeSessionId) => {
    const { lanBaseUrl } = requestContext(read()).config;
    return JSON.stringify([eventScope(), read().transportMode, lanBaseUrl, mobileSync.isModern() ? activeSessionId : null]);
  };

  /** What `begin` has told from now on is applied, until the line ends or another takes its place. */
  const follow = (cursor: RealtimeCursor, key: string, begin: (handlers: LineHandlers) => () => void): Promise<void> =>
    new Promise((resolve, reject) => {
      const openedAt = clock.monotonic();
      let spokeAt = openedAt;
      const owner = cacheOwner() ?? '';
      const keepCursor = createCursorKeeper({
        clock,
        cursor,
        owner,
        isPresent: () => cacheOwner() === owner && mobileSync.cursor() === cursor,
        checkpoints: ask.checkpoints,
        facts: (upTo) => [
          ...domains.sessions.listProjectionIds().flatMap((id) => savedSession(core, id)),
          ...liveFacts(core, ask, upTo, null),
        ],
        failed(error) {
          if (!isAbort(error)) log('probe', '消费位置尚未落盘，后续将从旧位置校订', false);
        },
      });

      const hear = async (piece: string | Uint8Array) => {
        const applied = cursor.feedChunk(piece);
        if (!line.isAlive && hasSpoken(cursor)) {
          line.isAlive = true;
          deps.timing.streamOpenDispatchedAt = clock.wall();
          void submit([connection.health('live', {}, () => present === line)]);
          ask.later.readiness.note('event');
          resolve();
        }
        await applied;
        if (mobileSync.isModern()) await keepCursor();
      };
      let closeLine = () => undefined as void;
      const stopWatching = watch(() => spokeAt);
      const line: Line = {
        key,
        cursor,
        isAlive: false,
        close() {
          stopWatching();
          closeLine();
          reject(codedError('realtime_scope_cancelled'));
        },
      };
      present = line;
      closeLine = begin({
        piece(piece) {
          if (present !== line) return;
          spokeAt = clock.monotonic();
          void hear(piece);
        },
        isText: ask.ledger.isHearingText,
        ended(fault) {
          if (present !== line) return;
          end()?.();
          reject(codedError(fault.message));
          ask.later.recovery.lineEnded({ ...fault, livedMs: clock.monotonic() - openedAt });
        },
      });
    });

  return {
    async open(budget) {
      const cursor = ask.ledger.cursor() ?? ask.ledger.begin();
      end()?.();
      deps.timing.streamOpenStartedAt = clock.wall();
      const resume = cursor.begin();
      // Without a place to go on from, what lists and pages show may be old.
      if (resume === undefined) void submit([mobileSync.bumpNonce()]);
      await follow(cursor, keyOfNow(), (handlers) => openRealtimeStream(core, resume, handlers, budget));
    },
    isHealthy: () => present?.isAlive === true && present.cursor === ask.ledger.cursor() && present.key === keyOfNow(),

    async prepareRtc(channel, bootstrap, budget) {
      const cursor = ask.ledger.cursor();
      const boot = cursor?.boot;
      const goesOn = bootstrap?.capabilities.thinEvents === true && bootstrap.owner.boot === boot;
      if (!boot || !goesOn || !mobileSync.isModern()) return null;
      const { activeSessionId } = read();
      const resume = cursor.seq > 0 ? { boot, lastSeq: cursor.seq } : undefined;
      const next = await openStandbyLine((handlers) => openRealtimeStream(core, resume, handlers, budget, channel), boot, budget.signal);
      return {
        close: next.close,
        takeOver() {
          resources.captureResource('stream', undefined, () => {
            const closePresent = end();
            return () => {
              closePresent?.();
              // Another ledger may stand before the place from which this line goes on.
              if (ask.ledger.cursor() !== cursor) {
                next.close();
                return;
              }
              cursor.begin();
              follow(cursor, keyOfNow(activeSessionId), next.take).catch(() => undefined);
            };
          });
        },
      };
    },
  };
}
