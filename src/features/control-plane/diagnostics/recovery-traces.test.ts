import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryFiles } from '../../../platform/files/memory';
import type { NativeProofs } from '../../../platform/native-proofs/port';
import type { StartupTiming } from '../runtime/startup-timing';
import { createRecoveryTraces, type RecoveryTrace } from './recovery-traces';

const inStep = { syncReady: true, degraded: false, cursor: 7, head: 7, pending: 0, unknown: 0 };
const nothing = () => undefined;
const telemetry = { beginLinkAttempt: nothing, markLinkSeg: nothing, markLinkFrame: nothing, failLinkAttempt: nothing };

function open(proofs: NativeProofs | null = null, files = createMemoryFiles()) {
  const clock = createManualClock();
  const timing: StartupTiming = { hydrateAt: 5, streamOpenStartedAt: 1, foregroundAwayMs: 9 };
  const traces = createRecoveryTraces({ clock, files, proofs, timing, build: 'b', telemetry });
  const saved = async () => {
    await clock.advance(1000);
    return JSON.parse(files.readText(`${files.documentDirectory}connection-recovery.json`)) as RecoveryTrace[];
  };
  return { traces, files, timing, saved };
}

it('records the way back, from the reason to the moment when the app was in step', async () => {
  const { traces, timing, saved, files } = open();
  traces.beginRecoveryTrace('连接设备', 7, 1000);
  expect(timing).toEqual({ hydrateAt: 5 });
  traces.verifyRecoveryTrace(7, 1000, 1050, inStep);
  traces.completeRecoveryTrace(1100, 1200, 'lan-direct');
  traces.completeRecoveryTrace(1, 2, 'unknown');
  traces.verifyRecoveryTrace(7, 1000, 1250, { ...inStep, pending: 1 });
  traces.verifyRecoveryTrace(6, 1000, 1260, inStep);
  traces.verifyRecoveryTrace(7, 1000, 1190, inStep);
  traces.failRecoveryTrace('too late');
  const first = { id: '1000-7', build: 'b', reason: '连接设备', startedAt: 1000, startup: { hydrateAt: 5 }, rpcAt: 1100, streamAt: 1200 };
  const ready = { ...first, phase: 'ready', route: 'lan-direct', readyAt: 1200, sync: inStep, syncObservedAt: 1190 };
  expect(await saved()).toEqual([ready]);

  // A later process goes on with the list, and keeps the newest.
  const later = open(null, files);
  for (let attempt = 0; attempt < 200; attempt++) {
    later.traces.beginRecoveryTrace('回前台', attempt, 2000);
    later.traces.failRecoveryTrace('pc_unavailable');
  }
  const all = await later.saved();
  expect([all.length, all.at(-1)]).toMatchObject([200, { id: '2000-199', phase: 'failed', error: 'pc_unavailable' }]);
  expect(all.some(({ id }) => id === '1000-7')).toBe(false);
});

it('shows testers a few moments of an attempt, and nothing that is not exactly of their shape', () => {
  const recorded: RecoveryTrace[] = [];
  const proofs = {
    getProof: () => ({ qaTracingAllowed: true, foregroundAt: 3 }),
    recordTrace(text: string) {
      recorded.push(JSON.parse(text) as RecoveryTrace);
    },
  } as unknown as NativeProofs;
  const { traces } = open(proofs);
  const fence = { owner: true, epoch: true, active: true, episode: true, root: true, source: false };
  const sample = { at: 1, role: 'attempt', sourceBound: false, outer: { connection: 1, health: 2, sync: 0 }, fence, secret: 'x' };
  traces.beginRecoveryTrace('连接设备', 1, 1000);
  const observe = (stage: Parameters<typeof traces.observeRecoveryTrace>[2], changes: object = {}) => {
    traces.observeRecoveryTrace(1, 1000, stage, () => ({ ...sample, ...changes }));
  };
  observe('attempt');
  observe('attempt', { at: 2 });
  observe('accepted');
  observe('facts', { outer: { ...sample.outer, connection: 4 } });
  observe('facts', { fence: { ...fence, owner: false } });
  observe('facts', { sourceBound: true });
  observe('facts', { budget: { observedAt: 5, deadlineAt: 9, remainingMs: 3, aborted: false, expired: false } });
  traces.observeRecoveryTrace(1, 1000, 'facts', () => {
    throw new Error('retired');
  });
  observe('facts', { cutSeq: 4 });
  observe('settled', { site: 0, failed: true });
  observe('accepted');
  const { secret: _, ...clean } = sample;
  expect(recorded.at(-1)?.observation).toEqual({
    version: 1,
    dropped: 0,
    samples: [
      { stage: 'attempt', ...clean },
      { stage: 'facts', ...clean, cutSeq: 4 },
      { stage: 'settled', ...clean, site: 0, failed: true },
      { stage: 'accepted', ...clean },
    ],
  });
});
