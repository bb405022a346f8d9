// The one running generation of the app, and what takes its place when it fails.
//
//   live ──first three faults──▶ recovering ──hydrated──▶ live
//   live ──any later fault─────▶ passive: saved data and a notice ──fault──▶ unavailable: the last state
//   passive, unavailable ──the user acts──▶ recovering
//
// A fault costs the user nothing that was on the way to storage: the next generation reads after the saves of the last one.
import { codedError } from '../../../../lib/coded-error';
import type { AccountClient } from '../clients/account-client';
import type { RuntimeData } from '../core/state';
import type { RuntimeActions } from './actions';
import { createOrvoRuntime, type OrvoRuntime, type RuntimeOptions } from './create-runtime';
import type { ProcessServices } from './dependencies';
import type { Release } from './lifecycle';
import { isAwaitedAction, isLoginAction, isManualAction, type ActionName } from './model/host-actions';
import { recoverySeed, unavailableState } from './model/recovery-seed';
import { createPublishedState, type OrvoStore } from './published-state';
import { createStorageFence } from './storage-fence';

const MAX_AUTOMATIC_REBUILDS = 3;

/** What the host allows a generation, from before it is built. */
interface Standing {
  readonly passive: boolean;
  recoveryAllowed: boolean;
  needsHydration: boolean;
  /** Grows with every manual action: what was planned before one is out of date after it. */
  manualRevision: number;
}

interface Generation {
  readonly standing: Standing;
  readonly runtime: OrvoRuntime;
  /** Ends the publishing of its state. */
  readonly stop: Release;
}

interface RuntimeHost {
  readonly store: OrvoStore;
  /** That of the running generation. */
  accountClient(): AccountClient;
  start(): void;
  dispose(): void;
  diagnostics(): {
    readonly generation: number;
    readonly automaticRestarts: number;
    readonly exhausted: boolean;
    readonly disposed: boolean;
  };
}

/** Builds the first generation without starting it. */
export function createDefaultRuntimeHost(
  deps: ProcessServices,
  initialState: Partial<RuntimeData> = {},
  services?: RuntimeOptions['services'],
): RuntimeHost {
  const storageFence = createStorageFence();
  let generations = 0;
  let automaticRestarts = 0;
  let started = false;
  let disposed = false;
  let rebuilding = false;
  /** Undefined while a generation is being built, and when none works any more. */
  let current: Generation | undefined;

  const isCurrent = (standing: Standing) => current?.standing === standing && current.runtime.phase !== 'disposed';

  const build = (seed: Partial<RuntimeData>, kind: 'first' | 'full' | 'passive'): Generation => {
    generations++;
    const passive = kind === 'passive';
    const standing: Standing = { passive, recoveryAllowed: !passive, needsHydration: kind === 'full', manualRevision: 0 };
    const storage = storageFence.storageFor(deps.storage, () => isCurrent(standing));
    const runtime = createOrvoRuntime({ ...deps, storage }, seed, {
      ...(services === undefined ? {} : { services }),
      passive,
      recoveryAllowed: () => standing.recoveryAllowed && !standing.needsHydration,
      hydrationAllowed: () => standing.recoveryAllowed,
      onCommitFault() {
        replaceFaulted(standing);
      },
    });
    const stop = runtime.subscribe((state) => {
      if (isCurrent(standing)) published.publish(state);
    });
    return { standing, runtime, stop };
  };

  const retire = (generation: Generation) => {
    generation.stop();
    try {
      generation.runtime.dispose();
    } catch {
      // Its successor counts, not how it ended.
    }
  };

  /** Answers the new generation if it runs and shows its state; a fault on the way leaves nothing behind. */
  const tryToReplace = (kind: 'full' | 'passive'): Generation | undefined => {
    let next: Generation | undefined;
    try {
      next = build(recoverySeed(published.store.getState(), kind === 'passive'), kind);
      current = next;
      if (started) next.runtime.start();
      if (isCurrent(next.standing)) published.publish(next.runtime.getState());
      if (isCurrent(next.standing)) return next;
    } catch {
      // The caller tries again or gives up.
    }
    if (next !== undefined) retire(next);
    current = undefined;
    return undefined;
  };

  const rebuild = (manual: boolean): Generation | undefined => {
    if (rebuilding || disposed) return undefined;
    rebuilding = true;
    try {
      if (current !== undefined) retire(current);
      current = undefined;
      while (!manual && automaticRestarts < MAX_AUTOMATIC_REBUILDS) {
        automaticRestarts++;
        const next = tryToReplace('full');
        if (next === undefined) continue;
        if (started) recover(next).catch(() => undefined);
        return next;
      }
      const last = tryToReplace(manual ? 'full' : 'passive');
      if (last === undefined) showUnavailable();
      return last;
    } finally {
      rebuilding = false;
    }
  };

  const replaceFaulted = (standing: Standing) => {
    if (current?.standing !== standing || rebuilding) return;
    if (!standing.passive) rebuild(false);
    else {
      retire(current);
      showUnavailable();
    }
  };

  const showUnavailable = () => {
    current = undefined;
    published.publish({ ...published.store.getState(), ...unavailableState });
  };

  /** Answers whether the generation still runs and the user has not asked for anything since. */
  const watch = ({ standing }: Generation) => {
    const revision = standing.manualRevision;
    return () => isCurrent(standing) && standing.manualRevision === revision;
  };

  const recover = async (generation: Generation) => {
    const isLive = watch(generation);
    await storageFence.settled();
    if (!isLive()) return;
    await generation.runtime.actions.hydrate(true);
    await resumeAfterHydration(generation, isLive);
  };

  /** Connects as soon as saved data is on screen. Waits only for what can be done now. */
  const resumeAfterHydration = async ({ standing, runtime }: Generation, isLive: () => boolean) => {
    const connect = async () => {
      if (!isLive() || !standing.needsHydration) return;
      standing.needsHydration = false;
      if (runtime.getState().selectedDeviceId !== null) await runtime.actions.connect();
    };
    if (!isLive()) return;
    if (runtime.getState().hydrated) {
      await connect();
      return;
    }
    const end = runtime.subscribe(({ hydrated }) => {
      if (isLive() && !hydrated) return;
      end();
      // Not within the change that is just being told.
      void Promise.resolve()
        .then(connect)
        .catch(() => undefined);
    });
  };

  const call = (name: ActionName, args: readonly unknown[]): unknown => {
    if (disposed) throw codedError('default_runtime_disposed');
    const manual = isManualAction(name, args);
    if (manual && current?.standing.passive !== false) rebuild(true);
    if (current === undefined) return unavailableAction(name);
    const { standing, runtime } = current;
    if (manual) {
      standing.recoveryAllowed = true;
      standing.manualRevision++;
    }
    const run = () => (runtime.actions[name] as (...args: readonly unknown[]) => unknown)(...args);
    return standing.needsHydration && (manual || name === 'hydrate') ? callBeforeHydration(name, current, run) : run();
  };

  /** A new generation knows nothing yet: what the user asked for waits until it does. */
  const callBeforeHydration = async (name: ActionName, generation: Generation, run: () => unknown): Promise<unknown> => {
    const { standing, runtime } = generation;
    const isLive = watch(generation);
    if (name === 'hydrate' || isLoginAction(name)) {
      await run();
      if (name !== 'hydrate' && isLive()) await runtime.actions.hydrate(true);
      await resumeAfterHydration(generation, isLive);
      return undefined;
    }
    await runtime.actions.hydrate(true);
    if (!isLive()) {
      // Whoever asks for the phone's identity goes on with it.
      if (name === 'ensureQrDeviceIdentity') throw codedError('default_runtime_superseded');
      return undefined;
    }
    if (runtime.getState().hydrated) standing.needsHydration = false;
    else if (name !== 'logoutAccount') throw codedError('runtime_recovery_hydration_failed');
    return run();
  };

  const first = build(initialState, 'first');
  const names = Object.keys(first.runtime.actions) as ActionName[];
  // Made once: screens may rely on an action staying the same function.
  const wrappers = Object.fromEntries(names.map((name) => [name, (...args: readonly unknown[]) => call(name, args)]));
  const published = createPublishedState(first.runtime.getState(), wrappers as unknown as RuntimeActions);
  current = first;

  return {
    store: published.store,
    accountClient() {
      if (current === undefined) throw codedError('default_runtime_unavailable');
      return current.runtime.accountClient;
    },
    start() {
      if (disposed) throw codedError('default_runtime_disposed');
      if (started) return;
      started = true;
      current?.runtime.start();
    },
    dispose() {
      if (disposed) return;
      disposed = true;
      published.clear();
      if (current !== undefined) retire(current);
      current = undefined;
    },
    diagnostics: () => ({ generation: generations, automaticRestarts, exhausted: current?.standing.passive !== false, disposed }),
  };
}

function unavailableAction(name: ActionName): Promise<never> {
  const error = codedError('default_runtime_unavailable');
  if (isAwaitedAction(name)) return Promise.reject(error);
  throw error;
}
