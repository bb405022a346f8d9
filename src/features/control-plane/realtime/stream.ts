// The one open line on which the computer tells what happens.
//
// A line that ends by itself is told to `recovery.lineEnded`, which opens the next one or looks for another road; a silent one
// is a reason to `recovery.request`.
import { codedError } from '../../../../lib/coded-error';
import type { RequestBudget } from '../../../../lib/request-budget';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createCursorKeeper } from './keep-cursor';
import { openLine } from './open-line';
import { createLineWatch } from './watch-line';

export interface Stream {
  /** Opens a line from the ledger's cursor on, in place of the present one. Settles with the first sign of life on it. */
  open(budget?: RequestBudget): Promise<void>;
  /** Whether the present line leads to the open session and has spoken since it was opened. */
  isHealthy(): boolean;
}

interface Line {
  /** Where it leads. */
  readonly key: string;
  readonly close: () => void;
  isAlive: boolean;
}

export function createStream(
  core: Core,
  ask: Ask<'link' | 'computer' | 'checkpoints' | 'ledger', 'recovery' | 'conversations' | 'readiness'>,
): Stream {
  const { clock, domains, eventScope, log, read, resources, submit } = core;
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
  const keyOfNow = () => {
    const { activeSessionId, runtimeConfig, transportMode } = read();
    return JSON.stringify([eventScope(), transportMode, runtimeConfig.lanBaseUrl, mobileSync.isModern() ? activeSessionId : null]);
  };

  return {
    open: (budget) =>
      new Promise((resolve, reject) => {
        const cursor = ask.ledger.cursor() ?? ask.ledger.begin();
        end()?.();
        const resume = cursor.begin();
        const openedAt = clock.monotonic();
        let spokeAt = openedAt;
        const keepCursor = createCursorKeeper({
          cursor,
          checkpoints: ask.checkpoints,
          failed() {
            log('probe', '消费位置尚未落盘，后续将从旧位置校订', false);
          },
        });

        const hear = async (piece: string | Uint8Array) => {
          // A restored checkpoint may have taken the place of the ledger that the line began with.
          const applied = cursor.feedChunk(piece, cursor.consumer.status().connectionGeneration);
          const { lastHeartbeat, lastBaseline } = cursor.consumer.status();
          if (!line.isAlive && (lastHeartbeat ?? lastBaseline) !== undefined) {
            line.isAlive = true;
            void submit([connection.health('live', {}, () => present === line)]);
            ask.later.readiness.note('event');
            resolve();
          }
          await applied;
          if (mobileSync.isModern()) await keepCursor();
        };
        const closeLine = openLine(
          core,
          resume,
          {
            piece(piece) {
              if (present !== line) return;
              spokeAt = clock.monotonic();
              void hear(piece);
            },
            ended(fault) {
              if (present !== line) return;
              end()?.();
              reject(codedError(fault.message));
              ask.later.recovery.lineEnded({ ...fault, livedMs: clock.monotonic() - openedAt });
            },
          },
          budget,
        );
        const stopWatching = watch(() => spokeAt);
        const line: Line = {
          key: keyOfNow(),
          isAlive: false,
          close() {
            stopWatching();
            closeLine();
            reject(codedError('realtime_scope_cancelled'));
          },
        };
        present = line;
        // Without a place to go on from, what lists and pages show may be old.
        if (resume === undefined) void submit([mobileSync.bumpNonce()]);
      }),
    isHealthy: () => present?.isAlive === true && present.key === keyOfNow(),
  };
}
