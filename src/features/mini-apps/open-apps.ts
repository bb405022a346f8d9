// The mini apps that run: as many as the pool of views keeps, each with its page, its checks and its bridge.
import type { JsonRecord } from '../../../lib/json';
import { type AppViewPool, LINK_METRICS_VIEW } from '../app-shell/app-view-pool';
import type { Core } from '../control-plane/runtime/core';
import { createOpenApp, type Neighbours, type OpenApp } from './open-app';

interface OpenApps {
  /** Undefined for one that does not run. */
  openAppOf(id: string): OpenApp | undefined;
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
  const follow = (pool: AppViewPool, previous: AppViewPool) => {
    close(pool.generation === previous.generation ? pool.order : []);
    for (const id of pool.order) if (id !== LINK_METRICS_VIEW && !open.has(id)) open.set(id, createOpenApp(core, ask, id));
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
    mailCame(id) {
      open.get(id)?.mailCame();
    },
    hear(type, data) {
      for (const app of open.values()) app.hearEvent(type, data);
    },
  };
}
