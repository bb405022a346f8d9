// Applies each event of the computer once, then its effects, then moves the cursor.
import { textOr } from '../../../../lib/json';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { CheckpointCursor } from '../storage/model/snapshot-format';
import { createComputerClock } from './computer-clock';
import { createEventEffects, type Told } from './event-effects';
import { isPieceOfText } from './model/effects-of';
import type { ReadFrame } from './model/read-frame';
import type { RealtimeFrame } from './model/realtime-frame';
import type { ResyncReason, ResyncRequest } from './model/resync';
import { RealtimeCursor } from './realtime-cursor';

interface Ledger {
  /** That of the present computer and protocol, or null before the first start. */
  cursor(): RealtimeCursor | null;
  /** A new ledger, which starts from a saved cursor when the computer's program has not restarted since. */
  begin(saved?: CheckpointCursor): RealtimeCursor;
  /** The app's state holds every event up to here. True when nothing else is open. */
  restoreCheckpoint(upTo: CheckpointCursor): boolean;
  /** When the computer last told of anything, signs of life aside; by the monotonic clock. */
  lastBusinessFrameAt(): number;
  /** The last of these events was a piece of a text. */
  isHearingText(): boolean;
  /** The computer has ended a turn, and nobody has heard of it. */
  reconcileIdle(sessionId: string): void;
}

const SIGNS_OF_LIFE: readonly unknown[] = ['server.connected', 'server.heartbeat'];

/** After these the phone cannot know what it has missed. */
const LOST_THREAD: ReadonlySet<ResyncReason> = new Set(['boot_changed', 'stream_reset']);

export function createLedger(core: Core, ask: Ask<'sessions' | 'outbox' | 'checkpoints' | 'deletions', Told>): Ledger {
  const { clock, deps, domains, eventScope, log, read, resources, submit } = core;
  const { mobileSync, sessions, catalog } = domains;
  const effects = createEventEffects(core, ask);
  let hearTime = createComputerClock(core);

  let lastEvent = { at: -Infinity, isText: false };

  const observe = ({ event, data }: RealtimeFrame, frame: ReadFrame) => {
    const { type } = frame.envelope;
    const isEvent = event !== 'ping' && !SIGNS_OF_LIFE.includes(type);
    if (isEvent) lastEvent = { at: clock.monotonic(), isText: isPieceOfText(type) };
    hearTime(frame, !isEvent);
    const { transportMode, runtimeConfig } = read();
    // The data channel counts for itself.
    if (transportMode === 'webrtc' || typeof data !== 'string') return;
    const road = runtimeConfig.lanBaseUrl ? 'lan' : 'tunnel';
    if (event === 'ping') deps.diagnostics.sse.meterSsePing(data, road);
    else deps.diagnostics.sse.meterSseFrame(data, road, textOr(type, ''), frame.bytes);
  };

  const end = () => {
    const left = mobileSync.cursor();
    mobileSync.holdCursor(null);
    return () => {
      left?.close();
    };
  };
  resources.provide('ledger', end);

  /** Nobody knows what was missed: sessions and apps are read again. */
  const loseThread = () => {
    sessions.markCanonicalViewsDirty();
    void submit([mobileSync.bumpNonce(), catalog.bumpVersion()]);
  };

  const onResync = ({ reason, boot }: ResyncRequest) => {
    if (reason === 'boot_changed') {
      // Numbers of before say nothing any more.
      sessions.resetSequenceMetadata();
      ask.checkpoints.resetFacts(boot);
    }
    if (LOST_THREAD.has(reason)) loseThread();
    log('stream', `实时状态补领(${reason})`, false);
    ask.later.catchUp.mend();
  };

  return {
    cursor: mobileSync.cursor,
    begin(saved) {
      const run = mobileSync.cursor()?.boot ?? null;
      const release = end();
      sessions.resetMetadataFloors();
      if (run !== null && run !== saved?.boot) loseThread();
      // It may be another computer's.
      hearTime = createComputerClock(core);
      const cursor = new RealtimeCursor({ scope: eventScope(), clock, sinks: effects.of, observe, onResync });
      mobileSync.holdCursor(cursor);
      release();
      if (saved !== undefined) cursor.restoreReadCheckpoint(saved);
      return cursor;
    },
    lastBusinessFrameAt: () => lastEvent.at,
    isHearingText: () => lastEvent.isText,
    reconcileIdle: effects.reconcileIdle,
    restoreCheckpoint: (upTo) => mobileSync.cursor()?.restoreReadCheckpoint(upTo) === true,
  };
}
