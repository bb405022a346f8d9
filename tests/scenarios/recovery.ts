/*
 * Drives a whole phone through losses of its connection and checks two things each time: what the
 * user reads, and how many connect requests reached the cloud. Each scenario begins with moveIn,
 * which builds its own world, connects over the tunnel and clears the log, so that counts start at
 * zero. From then on a store subscription prints every change of the displayed text. Faults,
 * power, network and app state are changed from outside, and the manual clock lets hours pass at
 * once. The attempt counter empties the log when it is read, so the order of the checks matters.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld, type World } from '../../sandbox/world';
import { healthFactsOf, standingHealthNotice } from '../../src/components/status/health-notice';
import { connectionPathOf, describeConnectionPath } from '../../src/features/control-plane/connection/model/connection-path-view';
import { CONNECTION_COPY } from '../../src/features/control-plane/core/copy/copy';
import { RecoveryReason } from '../../src/features/control-plane/core/recovery-reason';
import type { RuntimeData } from '../../src/features/control-plane/core/state';
import type { RecoveryTrace } from '../../src/features/control-plane/diagnostics/recovery-traces';
import { startPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

const STUDIO = 'pc-studio';

/** What the path display says, and the pill when it waits for the user. */
function shown(state: RuntimeData): string {
  const nothing = () => undefined;
  const facts = healthFactsOf(state);
  // The two flags are fixed, so the pill depends on nothing but the facts taken from the state.
  // The handlers do nothing because only its text is used.
  const pill = standingHealthNotice(facts, { recovering: false, appInFront: false }, () => CONNECTION_COPY.zh, {
    retry: nothing,
    chooseDevice: nothing,
  });
  // Without a pill the result is the path line alone. With one, both stand side by side, separated
  // by a bar.
  return [describeConnectionPath(connectionPathOf(state), CONNECTION_COPY.zh).stateLine, pill?.text].filter(Boolean).join(' | ');
}

/** What the phone itself has asked for. */
const withoutTelemetry = ({ log }: World) => log.find().filter(({ door, path }) => door !== 'tunnel' && !path.includes('/link/v1'));

/** A phone that is connected through the cloud; nothing of its computer can be reached at home. */
async function moveIn({ say }: Stage) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  // The fault has no limit on its uses, so requests on the home network stay lost for the whole
  // scenario.
  world.faults.add({ door: 'lan', lose: 'request' });
  const phone = startPhone(world, clock);
  const { state } = phone;
  await phone.finish(state().loginToAccount('13800138001', 'Orvo2027'));
  state().setRemotePreference('tunnel');
  await phone.finish(state().connectToDevice(STUDIO));
  // A minute lets the start settle. What was asked for during it is then cleared away and does not
  // count as recovery.
  await clock.advance(60_000);
  world.log.clear();

  let last = '';
  phone.host.store.subscribe((now) => {
    const text = shown(now);
    // The store reports changes of other fields too, so only a text that differs from the last one
    // is printed.
    if (text !== last) say(`  ${clock.monotonic()} ms: ${text}`);
    last = text;
  });
  const attempts = () => world.log.find({ door: 'server', path: `${STUDIO}/connect` }).length;
  return {
    ...phone,
    clock,
    world,
    studio: world.computer(STUDIO),
    /** How many attempts reached the cloud since the last question. */
    attempts() {
      // Clearing empties the whole log and not just the connect requests. Whoever wants to look at
      // other requests has to do so before asking for this count.
      const count = attempts();
      world.log.clear();
      return count;
    },
    // The comparison is exact, so a pill beside the path line also counts as not connected.
    isConnected: () => shown(state()) === '备用通道 · 事实已就绪',
  };
}

async function healsByItself(stage: Stage) {
  const { say } = stage;
  const { clock, world, studio, isConnected, attempts, networkInfo, appState, host } = await moveIn(stage);
  ok(isConnected());

  say('the lines break for a moment:');
  world.lines.break();
  await clock.advance(1000);
  // Broken lines come back within a second without a new connect request, so the count stays at
  // zero.
  deepEqual([isConnected(), attempts()], [true, 0]);

  say('the computer is gone for a second:');
  studio.power.turn(false);
  await clock.advance(1000);
  studio.power.turn(true);
  await clock.advance(5000);
  deepEqual([isConnected(), attempts()], [true, 1]);

  say('the network goes, and another one comes after a minute:');
  await clock.advance(60_000);
  networkInfo.set({ type: 'none', connected: false });
  await clock.advance(60_000);
  networkInfo.set({ type: 'cellular', connected: true });
  await clock.advance(1000);
  // The count covers the calm minute, the minute without a network and the second after it: one
  // attempt in all, made for the new network.
  deepEqual([isConnected(), attempts()], [true, 1]);

  say('an hour in the background:');
  appState.set('background');
  // The phone gets 15 seconds to wind down. The log is cleared after that, so the hour that
  // follows has to be entirely silent.
  await clock.advance(15_000);
  world.log.clear();
  await clock.advance(3_600_000);
  equal(withoutTelemetry(world).length, 0);
  appState.set('active');
  await clock.advance(1000);
  // The count reaches back to the clearing before the hour, so neither the background nor the
  // return may ask the cloud to connect.
  deepEqual([isConnected(), attempts()], [true, 0]);
  host.dispose();
}

async function givesUp(stage: Stage) {
  const { say } = stage;
  const { clock, studio, state, services, attempts, isConnected, host, finish } = await moveIn(stage);
  say('everything is down, and the user asks for the connection:');
  studio.power.turn(false);
  await finish(state().connect());
  await clock.advance(60_000);
  // The minute is long enough for all retries, so four is the whole budget of one request by the
  // user.
  equal(attempts(), 4);
  deepEqual([state().notice?.text, state().connectionFence], ['连接重试已耗尽，请手动重试', 'manual_recovery']);
  equal(shown(state()), '未连接 · 本地可见 | 内容可看，点此重新连接');
  // Both are reasons that come from the phone itself. With the fence at 'manual_recovery' they
  // must not start anything, even with an hour to do so.
  void services().recovery.request(RecoveryReason.Watchdog);
  void services().recovery.request(RecoveryReason.RecoveryRetry);
  await clock.advance(3_600_000);
  equal(attempts(), 0);
  say('four attempts, then silence');

  say('all is well again, and the user presses the notice:');
  studio.power.turn(true);
  await finish(state().connect());
  // The user's own request gets past the fence: one attempt is enough, and the notice is gone.
  deepEqual([isConnected(), attempts(), state().notice], [true, 1, null]);
  host.dispose();
}

async function makesOneAttempt(stage: Stage) {
  const { clock, state, services, attempts, world, host } = await moveIn(stage);
  for (let call = 0; call < 3; call++) {
    // The requests fall at 0, 100 and 200 ms and have to be gathered into one attempt.
    void services().recovery.request(RecoveryReason.Watchdog);
    await clock.advance(100);
  }
  await clock.advance(5000);
  equal(attempts(), 1);
  stage.say('three watchdog calls within 250 ms make one attempt');

  // The first attempt's answer is late, and names another workspace.
  const { workspacePath } = state().runtimeConfig;
  const late = { device: { device_id: STUDIO, pc_base_url: '' }, workspace_path: '/late' };
  // The fault serves one request only, so the first connect gets the wrong workspace after 2000 ms
  // and the second a regular answer.
  world.faults.add({ path: '/connect', times: 1, delayMs: 2000, answer: { status: 200, body: JSON.stringify(late) } });
  void state().connect();
  await clock.advance(500);
  // This one starts at 500 ms, so the first answer arrives 1500 ms after its attempt was replaced.
  // Were it still applied, the workspace path would become '/late'.
  void state().connect();
  await clock.advance(10_000);
  deepEqual([state().runtimeConfig.workspacePath, attempts()], [workspacePath, 1]);
  stage.say('an attempt that another has replaced changes nothing');
  host.dispose();
}

/** With a conversation in front, on the tunnel. */
async function restsWhileAllIsWell(stage: Stage) {
  const { clock, studio, world, state, finish, isConnected, host } = await moveIn(stage);
  const [session] = studio.engine.sessions.all().filter(({ busy }) => !busy);
  await finish(state().setActiveSession(session?.id ?? ''));
  await finish(state().refreshConversation(session?.id ?? ''));
  await clock.advance(1000);
  // Loading the conversation has made requests of its own, so the log is cleared before the hour
  // begins.
  world.log.clear();
  // This is the wall time at which the monotonic clock stood at zero. The minutes below therefore
  // count from there and not from the clearing of the log.
  const start = clock.wall() - clock.monotonic();
  await clock.advance(3_600_000);
  // The pattern takes the last word of the path, before a query if there is one.
  const asked = withoutTelemetry(world).map(({ at, path }) => `${Math.round((at - start) / 60_000)} ${/\w+(?=\?|$)/.exec(path)?.[0]}`);
  // Each look consists of two requests, and the gaps between looks grow: 15 minutes after the
  // first, 30 after the second.
  deepEqual(asked, ['5 connect', '5 settings', '20 connect', '20 settings', '50 connect', '50 settings']);
  ok(isConnected());
  stage.say('an hour with a conversation in front: three looks for a better road, and no other request');
  host.dispose();
}

async function leavesTrace(stage: Stage) {
  const { clock, appState, files, host } = await moveIn(stage);
  appState.set('background');
  await clock.advance(20_000);
  appState.set('active');
  await clock.advance(10_000);
  host.dispose();
  // The record is read from its file after the phone has been shut down, with time left for a late
  // write.
  await clock.advance(5000);
  const traces = JSON.parse(files.readText(`${files.documentDirectory}connection-recovery.json`)) as RecoveryTrace[];
  // The last matching trace belongs to the return just made. A missing trace or time becomes 0,
  // and the check below then fails instead of passing on nothing.
  const { reason, rpcAt = 0, streamAt = 0, readyAt = 0 } = traces.findLast((trace) => trace.reason === RecoveryReason.Foreground) ?? {};
  // Equal times are allowed, because the manual clock can stand still between two of these steps.
  ok(rpcAt > 0 && rpcAt <= streamAt && streamAt <= readyAt);
  stage.say(`the record of "${reason}": answered, heard and in step within ${readyAt - rpcAt} ms`);
}

export const scenario: Scenario = {
  about: 'takes the tunnel away and gives it back, in every way; says what the user sees meanwhile',
  async run(stage) {
    await healsByItself(stage);
    await givesUp(stage);
    await makesOneAttempt(stage);
    await restsWhileAllIsWell(stage);
    await leavesTrace(stage);
  },
};
