// The computer itself: its record at the cloud server, its timers, power and diagnostics, and speech to text.
import type { Clock } from '../../../../../lib/clock';
import { fieldsOf, listOf, type JsonRecord } from '../../../../../lib/json';
import type { Random } from '../../../../../lib/random';
import { mapDevice } from '../model/computer-record';
import { engineCalls, LONG_CALL_MS } from './engine-caller';

/** Small images that are staged together. */
interface StagingBatch {
  readonly batchId: string;
  readonly signal?: AbortSignal;
}

const CONNECT_LIMIT_MS = 5000;
const READING_DAEMON_PATHS = new Set(['session/current', 'session/list', 'model/current']);

export const computerCalls = (clock: Clock, random: Random) =>
  engineCalls({
    async listDevices(pc) {
      const { devices } = fieldsOf(await pc.call('pcRuntimeClient.listDevices', {}));
      return listOf(devices).map((device) => mapDevice(device, clock.wall(), random));
    },
    async connectDevice(pc, signal?: AbortSignal) {
      const options = { signal, timeoutMs: CONNECT_LIMIT_MS, repeatable: true };
      const reply = fieldsOf(await pc.call('pcRuntimeClient.connectDevice', {}, undefined, options));
      return { ...reply, deviceSummary: mapDevice(reply['device'], clock.wall(), random) };
    },
    uploadStaging(pc, body: string | Uint8Array, name: string, contentType: string, batch?: StagingBatch) {
      const headers = { 'Content-Type': contentType, 'X-Staging-Name': encodeURIComponent(name) || 'attachment' };
      if (batch === undefined) return pc.call('pcRuntimeClient.uploadStaging', {}, undefined, { headers, body, timeoutMs: LONG_CALL_MS });
      const ofBatch = {
        'X-Orvo-Client-Capability': 's5-batch-v1',
        'X-Orvo-Relay-Mode': 'https-fallback',
        'X-Orvo-S5-Batch-Id': batch.batchId,
      };
      const options = { headers: { ...headers, ...ofBatch }, body, signal: batch.signal, skipRtc: true, timeoutMs: LONG_CALL_MS };
      return pc.call('pcRuntimeClient.uploadStaging', {}, undefined, options);
    },

    callDaemonProxy(pc, path: string, body: JsonRecord = {}) {
      const isGet = READING_DAEMON_PATHS.has(path) || path.startsWith('agent/status/');
      return pc.inWorkspace('pcRuntimeClient.callDaemonProxy', { path, isGet }, isGet ? undefined : body, { directOnly: true });
    },
    callFriendsBridge(pc, path: string, ownerId: string, body: JsonRecord = {}, directOnly = false) {
      const isGet = path === 'chat/me';
      const headers = { 'x-orvo-friend-owner': ownerId };
      return pc.inWorkspace('pcRuntimeClient.callFriendsBridge', { path, isGet }, isGet ? undefined : body, { headers, directOnly });
    },

    asr: (pc, audio: Uint8Array, contentType: string) =>
      pc.inWorkspace('agentApi.asrTranscribe', {}, undefined, {
        headers: { 'Content-Type': contentType },
        body: audio,
        timeoutMs: LONG_CALL_MS,
      }),
    listTimers: async (pc) => listOf(fieldsOf(await pc.inWorkspace('pcRuntimeClient.listTimers', {}))['timers']),
    getTimerDetail: (pc, timerId: string) => pc.inWorkspace('pcRuntimeClient.getTimerDetail', { timerId }),
    getPowerMode: (pc) => pc.inWorkspace('pcRuntimeClient.getPowerMode', {}),
    setPowerMode: (pc, mode: string) => pc.inWorkspace('pcRuntimeClient.setPowerMode', {}, { mode }),
    getSseEgress: (pc) => pc.inWorkspace('pcRuntimeClient.getSseEgress', {}),
    resetSseEgress: (pc) => pc.inWorkspace('pcRuntimeClient.resetSseEgress', {}),
    sendMobileDiag: (pc, body: string) => pc.direct('pcRuntimeClient.sendMobileDiag', {}, undefined, { body }),
    diagMetrics: (pc) => pc.direct('pcRuntimeClient.diagMetrics', {}),
  });
