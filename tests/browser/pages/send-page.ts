// Runs in a page: the app's core sends prompts, and the same requests are made by hand.
import { createManualClock } from '../../../lib/manual-clock';
import { actionsOf } from '../../../src/features/control-plane/runtime/actions';
import { createOrvoRuntime } from '../../../src/features/control-plane/runtime/create-runtime';
import { createServices, type Services } from '../../../src/features/control-plane/runtime/services';
import type { AppConfig } from '../../../src/platform/app-config/port';
import { clock as realClock } from '../../../src/platform/clock';
import { http } from '../../../src/platform/http';
import type { HttpRequest } from '../../../src/platform/http/port';
import { createMemoryRuntime } from '../../memory-runtime';

/** Milliseconds of each request: the app's, and the same by hand right after it. The prompt is a command that has nothing to do. */
async function measureRequests(settings: Pick<AppConfig, 'accountBaseUrl' | 'serverBaseUrl'>, rounds: number) {
  const clock = { ...createManualClock(), ...realClock };
  let sent: HttpRequest | undefined;
  const heard = {
    request(request: HttpRequest) {
      if (request.url.endsWith('/prompt')) sent = request;
      return http.request(request);
    },
  };
  let services: Services | undefined;
  const runtime = createOrvoRuntime(
    createMemoryRuntime(undefined, {}, { clock, http: heard, settings }).deps,
    {},
    {
      services(core) {
        services = createServices(core);
        return actionsOf(services);
      },
    },
  );
  runtime.start();
  await runtime.actions.hydrate();
  await runtime.actions.loginToAccount('13800138001', 'Orvo2027');
  await runtime.actions.connectToDevice('pc-studio');
  const [session] = runtime.getState().conversations;
  const took = { ours: [] as number[], bare: [] as number[] };
  for (let round = 0; round < rounds; round++) {
    const before = performance.now();
    await services?.computer.send((calls) => calls.sendPromptRich(session?.id ?? '', '/retry', { clientRequestId: `bench_${round}` }));
    const between = performance.now();
    const { url, headers = {}, body } = sent ?? { url: '' };
    const again = String(body).replace(`bench_${round}`, `bare_${round}`);
    await (await fetch(url, { method: 'POST', headers, body: again })).json();
    took.ours.push(between - before);
    took.bare.push(performance.now() - between);
  }
  runtime.dispose();
  return took;
}

export const sendPage = { measureRequests };
Object.assign(globalThis, sendPage);
