// The mini apps that run: as many as the pool of views keeps, each with its page, its checks and its bridge.
import { wait } from '../../../../lib/clock';
import type { JsonRecord } from '../../../../lib/json';
import { type AppViewPool, LINK_METRICS_VIEW } from '../../app-shell/app-view-pool';
import type { Core } from '../../control-plane/runtime/core';
import { createOpenApp, type Neighbours, type OpenApp } from './open-app';

/** Whoever has tapped on an app sees something after this long in any case. */
const SOON_MS = 50;

interface OpenApps {
  /** Undefined for one that does not run. */
  openAppOf(id: string): OpenApp | undefined;
  /** Runs an app that is about to be opened. Then what the phone has of it is known, and all of it can be drawn at once. */
  readyApp(id: string): Promise<unknown>;
  /** Something waits for the app's page. */
  mailCame(id: string): void;
  /** An event of the computer that is meant for the apps. */
  hear(type: string, data: JsonRecord): void;
}

export function createOpenApps(core: Core, ask: Neighbours): OpenApps {
  const { appViews } = core.deps;
  const open = new Map<string, ReturnType<typeof createOpenApp>>();

  const close = (left: readonly string[]) => {
    for (const [id, app] of open) {
      if (left.includes(id)) continue;
      app.close();
      open.delete(id);
    }
  };
  const run = (id: string) => {
    const app = open.get(id) ?? createOpenApp(core, ask, id);
    open.set(id, app);
    return app;
  };
  const follow = (pool: AppViewPool, previous: AppViewPool) => {
    close(pool.generation === previous.generation ? pool.order : []);
    for (const id of pool.order) if (id !== LINK_METRICS_VIEW) run(id);
    if (pool.theme !== previous.theme) for (const app of open.values()) app.themeChanged();
    const { activeId, activation } = pool;
    if (previous.activeId !== null && previous.activeId !== activeId) open.get(previous.activeId)?.wentBehind();
    if (activeId !== null && activation !== previous.activation) open.get(activeId)?.cameToFront();
  };
  const stop = appViews.subscribe(follow);
  core.own(() => {
    stop();
    close([]);
  });

  return {
    openAppOf: (id) => open.get(id),
    readyApp: (id) => Promise.race([run(id).started, wait(core.clock, SOON_MS)]),
    mailCame(id) {
      open.get(id)?.mailCame();
    },
    hear(type, data) {
      for (const app of open.values()) app.hearEvent(type, data);
    },
  };
}
