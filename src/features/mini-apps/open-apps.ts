// The mini apps that run: as many as the pool of views keeps, each with its page, its checks and its bridge.
import type { JsonRecord } from '../../../lib/json';
import { type AppViewPool, LINK_METRICS_VIEW } from '../app-shell/app-view-pool';
import type { Core } from '../control-plane/runtime/core';
import { createOpenApp, type Neighbours, type OpenApp } from './open-app';
import type { PageTheme } from './page-scripts';

interface OpenApps {
  /** Undefined for one that does not run. */
  openAppOf(id: string): OpenApp | undefined;
  /** For the pages' own colours. */
  dressApps(theme: PageTheme): void;
  /** Something waits for the app's page. */
  mailCame(id: string): void;
  /** An event of the computer that is meant for the apps. */
  hear(type: string, data: JsonRecord): void;
}

export function createOpenApps(core: Core, ask: Neighbours): OpenApps {
  const { appViews } = core.deps;
  const open = new Map<string, ReturnType<typeof createOpenApp>>();
  let theme: PageTheme = { mode: 'dark', vars: {} };

  const close = (left: readonly string[]) => {
    for (const [id, app] of open) {
      if (left.includes(id)) continue;
      app.close();
      open.delete(id);
    }
  };
  const run = (id: string) => {
    const running = open.get(id);
    if (running !== undefined || id === LINK_METRICS_VIEW) return running;
    const app = createOpenApp(core, ask, id, () => theme);
    open.set(id, app);
    return app;
  };
  const follow = (pool: AppViewPool, previous: AppViewPool) => {
    close(pool.generation === previous.generation ? pool.order : []);
    pool.order.forEach(run);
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
    openAppOf(id) {
      const { order, activeId } = appViews.getState();
      if (open.has(id) || !order.includes(id)) return open.get(id);
      // It was opened before a fault ended the services of then.
      const app = run(id);
      if (activeId === id) app?.cameToFront();
      return app;
    },
    dressApps(next) {
      theme = next;
      for (const app of open.values()) app.themeChanged();
    },
    mailCame(id) {
      open.get(id)?.mailCame();
    },
    hear(type, data) {
      for (const app of open.values()) app.hearEvent(type, data);
    },
  };
}
