// Runs in a page: the app's core connects through the cloud, and the same requests are made by hand.
import { createManualClock } from '../../../lib/manual-clock';
import { isHealthy } from '../../../src/features/control-plane/connection/model/how-connected';
import { createDefaultRuntimeHost } from '../../../src/features/control-plane/runtime/host';
import type { AppConfig } from '../../../src/platform/app-config/port';
import { clock as realClock } from '../../../src/platform/clock';
import { http } from '../../../src/platform/http';
import type { Http, HttpRequest } from '../../../src/platform/http/port';
import { createMemoryNetworkInfo } from '../../../src/platform/network-info/memory';
import { createMemoryRuntime } from '../../memory-runtime';

type Settings = Pick<AppConfig, 'accountBaseUrl' | 'serverBaseUrl'>;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** What the phone keeps from one start to the next. */
const saved = new Map<string, string>();
const texts = new Map<string, string>();

/** A phone that has no network yet. Its user prefers the way through the cloud. */
async function start(settings: Settings, connection: Http = http) {
  const clock = { ...createManualClock(), ...realClock };
  const networkInfo = createMemoryNetworkInfo({ type: 'none', connected: false });
  const { deps } = createMemoryRuntime(saved, {}, { clock, http: connection, settings, texts, networkInfo });
  const { store, start: begin, dispose } = createDefaultRuntimeHost(deps);
  begin();
  await store.getState().hydrate();
  store.getState().setRemotePreference('tunnel');
  // What it asks the cloud about all computers has nothing to do with reaching one.
  await pause(500);
  return {
    state: store.getState(),
    dispose,
    connect() {
      networkInfo.set({ type: 'cellular', connected: true });
      return new Promise<void>((resolve) => {
        const look = () => {
          if (isHealthy(store.getState())) resolve();
        };
        store.subscribe(look);
        look();
      });
    },
  };
}

async function moveIn(settings: Settings, phone: string, computer: string): Promise<void> {
  const { state, connect, dispose } = await start(settings);
  const connected = connect();
  await state.loginToAccount(phone, 'Orvo2027');
  await state.connectToDevice(computer);
  await connected;
  // The list of sessions is kept a moment later.
  await pause(1000);
  dispose();
}

/** Milliseconds from the first request to "connected", and for the same requests, one after another. */
async function measureConnecting(settings: Settings) {
  const asked: { readonly at: number; readonly request: HttpRequest }[] = [];
  const { connect, dispose } = await start(settings, {
    request(request) {
      asked.push({ at: performance.now(), request });
      return http.request(request);
    },
  });
  asked.splice(0);
  await connect();
  const ours = performance.now() - (asked[0]?.at ?? 0);
  dispose();

  const between = performance.now();
  for (const { request } of asked) {
    const { url, method, headers = {}, body } = request;
    const reply = await fetch(url, { method, headers, ...(body === undefined ? {} : { body: body as BodyInit }) });
    const reader = reply.body?.getReader();
    // The line of events has no end.
    while ((await reader?.read())?.done === false && !url.includes('/agent/events'));
    await reader?.cancel();
  }
  return { ours, bare: performance.now() - between };
}

export const connectPage = { moveIn, measureConnecting };
Object.assign(globalThis, connectPage);
