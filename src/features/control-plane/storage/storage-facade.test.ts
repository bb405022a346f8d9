import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryContentCache } from '../../../platform/content-cache/memory';
import { createMemoryFiles } from '../../../platform/files/memory';
import { createMemorySecureStore } from '../../../platform/secure-store/memory';
import { createStorageProcess, type StorageFault } from '../../../platform/storage-faults';
import { createStorageFacade, type StorageFacade } from './storage-facade';

const clock = createManualClock(1_000);

function open(texts: Record<string, string> = {}, decide?: () => StorageFault | undefined) {
  const values = new Map(Object.entries(texts));
  const storage = createStorageFacade({
    secureStore: createMemorySecureStore(values, createStorageProcess(decide)),
    contentCache: createMemoryContentCache(),
    files: createMemoryFiles(),
    clock,
  });
  return { values, storage };
}

const events = Array.from({ length: 80 }, (_, at) => ({ at, kind: 'conn', ok: null, detail: `${at}` }));
const computers = [{ id: 'pc' }];

describe('reads what was saved, and a default for what is missing or damaged', () => {
  const session = { scope: 's', ticket: 't', expiresAtMs: 1_001 };
  const turn = { scope: 's', creds: { uris: ['turn:x'], username: 'u', credential: 'c', ttl: 1 }, expiresAtMs: 1_001 };
  const cases: readonly [string, string | null, (storage: StorageFacade) => Promise<unknown>, unknown][] = [
    ['orvo.mobile.runtime-config', '{', (storage) => storage.loadRuntimeConfig(), null],
    ['orvo.mobile.device-session', '{"deviceId":""}', (storage) => storage.loadDeviceSession(), null],
    ['orvo.mobile.known-devices', JSON.stringify({ a: computers }), (storage) => storage.loadKnownDevices('a'), computers],
    ['orvo.mobile.known-devices', JSON.stringify({ a: 1 }), (storage) => storage.loadKnownDevices('a'), []],
    ['orvo.mobile.lan-session.v1', JSON.stringify(session), (storage) => storage.loadLanSession(), session],
    ['orvo.mobile.lan-session.v1', JSON.stringify({ ...session, expiresAtMs: 1_000 }), (storage) => storage.loadLanSession(), null],
    ['orvo.mobile.turn-session.v1', JSON.stringify(turn), (storage) => storage.loadTurnSession(), turn],
    ['orvo.mobile.turn-session.v1', JSON.stringify({ ...turn, creds: {} }), (storage) => storage.loadTurnSession(), null],
    ['orvo.mobile.last-alive', '-1', (storage) => storage.loadLastAlive(), null],
    ['orvo.mobile.pending-invite-ticket', '  ', (storage) => storage.loadPendingInviteTicket(), null],
    ['orvo.mobile.diagnostics-unlocked', 'true', (storage) => storage.loadDiagnosticsUnlocked(), false],
    ['orvo.mobile.chat-defaults', '{"thinkingLevel"', (storage) => storage.loadChatDefaults(), {}],
    ['orvo.mobile.chat-defaults', '3', (storage) => storage.loadChatDefaults(), {}],
    ['orvo.mobile.lan-direct-enabled', null, (storage) => storage.loadLanDirectEnabled(), true],
    ['orvo.mobile.lan-direct-enabled', '0', (storage) => storage.loadLanDirectEnabled(), false],
    ['control-plane.remote-transport-preference.v1', 'pigeon', (storage) => storage.loadRemotePreference(), 'webrtc'],
    ['control-plane.pinned-sessions.v1', '["a","",3,"a"]', (storage) => storage.loadPinnedSessions(), new Set(['a'])],
    ['control-plane.conversation-reads.v1', '{"a":1,"b":"2"}', (storage) => storage.loadConversationReads(), { a: 1 }],
    ['control-plane.transport-log.v1', JSON.stringify(events), (storage) => storage.loadTransportEvents(), events.slice(0, 60)],
    [
      'orvo.mobile.transport-stats',
      '{"lanTry":"7","lanOk":null}',
      (storage) => storage.loadTransportStats(),
      { lanTry: 7, lanOk: 0, rtcTry: 0, rtcOk: 0, tunnelTry: 0, tunnelOk: 0 },
    ],
  ];
  it.each(cases)('%s holding %.40s', async (key, text, load, expected) => {
    expect(await load(open(text === null ? {} : { [key]: text }).storage)).toEqual(expected);
  });
});

it('adopts the older power switch, which a chosen level overrules', async () => {
  const { values, storage } = open({ 'orvo.mobile.power-save': '1', 'orvo.mobile.power-save-level': 'odd' });
  expect(await storage.loadPowerSaveLevel()).toBe('saver');
  expect(values.get('orvo.mobile.power-save-level')).toBe('saver');
  await storage.savePowerSaveLevel('balanced');
  expect(await storage.loadPowerSaveLevel()).toBe('balanced');
});

it('keeps both defaults for chats when they are chosen at the same time, and goes on when the store fails', async () => {
  let fault: StorageFault | undefined;
  const { storage } = open({}, () => fault);
  const selection = { providerId: 'p', modelId: 'm' };
  await Promise.all([storage.saveChatDefaults({ selection }), storage.saveChatDefaults({ thinkingLevel: 'high' })]);
  expect(await storage.loadChatDefaults()).toEqual({ selection, thinkingLevel: 'high' });
  fault = 'fail';
  expect(await storage.saveChatDefaults({ thinkingLevel: 'low' })).toEqual({ thinkingLevel: 'low' });
  expect(await storage.loadChatDefaults()).toEqual({});
});

it('keeps what two pages of the app have pinned and read', async () => {
  const { storage } = open({ 'control-plane.pinned-sessions.v1': '["a","b"]', 'control-plane.conversation-reads.v1': '{"a":1}' });
  await Promise.all([
    storage.savePinnedSessions(new Map([['a', false]])),
    storage.savePinnedSessions(new Map([['c', true]])),
    storage.saveConversationReads(new Map([['a', 2]])),
    storage.saveConversationReads(new Map([['b', 3]])),
  ]);
  expect([await storage.loadPinnedSessions(), await storage.loadConversationReads()]).toEqual([new Set(['b', 'c']), { a: 2, b: 3 }]);
  // Years later.
  await storage.saveConversationReads(new Map(Array.from({ length: 999 }, (_, at) => [`s${at}`, 4 + at])));
  expect(Object.keys(await storage.loadConversationReads())).toHaveLength(1001);
  expect(await storage.loadConversationReads()).toMatchObject({ '': 2, b: 3 });
  await storage.saveConversationReads(new Map([['new', 5000]]));
  expect(Object.entries(await storage.loadConversationReads()).filter(([, at]) => at < 5)).toEqual([
    ['s0', 4],
    ['', 3],
  ]);
});

it('keeps the computers of other accounts when the store cannot be read', async () => {
  let fault: StorageFault | undefined = 'fail';
  const { storage } = open({ 'orvo.mobile.known-devices': JSON.stringify({ other: computers }) }, () => fault);
  await expect(storage.saveKnownDevices('mine', [])).rejects.toThrow('storage_failed');
  fault = undefined;
  await storage.saveKnownDevices('mine', []);
  expect(await storage.loadKnownDevices('other')).toEqual(computers);
});
