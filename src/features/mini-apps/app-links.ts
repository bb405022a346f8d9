// Links to mini apps. One opens its app; what it asks of the app waits for the app's page, 60 s at most.
import { tellUser } from '../../../lib/coded-error';
import { lastingRead } from '../../../lib/lasting-read';
import { type AppDeepLink, type AppLinkDelivery, parseAppDeepLink } from '../../../shared/app-links/app-deep-link';
import { readAppLinkContract, resolveAppDeepLink } from '../../../shared/app-links/app-link-contract';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { installedPluginMetadata } from './model/package-record';

type OpenedLink =
  | { readonly ok: true; readonly status: 'queued' | 'open_requested'; readonly deliveryId: string | null; readonly fallback?: string }
  /**
   * Nobody wants it any more, perhaps because another account or computer has come; or the computer has no such app: its menu is open,
   * where it can be installed.
   */
  | { readonly ok: false; readonly code: 'context_changed' | 'app_not_installed' };

interface AppLinks {
  /** Fails with the reason, in words, when the link leads nowhere. `isWanted`: whoever has asked may have been left meanwhile. */
  openMobileAppLink(href: string, isWanted?: () => boolean): Promise<OpenedLink>;
  /** The oldest first. */
  pendingMobileAppLinks(appId: string): readonly AppLinkDelivery[];
  /** True once: the page has it now. */
  claimMobileAppLink(appId: string, id: string): boolean;
}

const KEPT_MS = 60_000;
const MOST_WAITING = 256;

export function createAppLinks({ clock, deps, own, read }: Core, ask: Ask<'apps' | 'computer' | 'packages', 'openApps'>): AppLinks {
  const pool = deps.appViews.getState;
  let waiting: readonly AppLinkDelivery[] = [];
  let count = 0;
  const fresh = () => (waiting = waiting.filter(({ expiresAt }) => expiresAt > clock.wall()));
  own(
    deps.appViews.subscribe(({ generation }, previous) => {
      if (generation !== previous.generation) waiting = [];
    }),
  );

  /** As the computer has it; while it cannot be asked, as the package on the phone remembers it. */
  const find = async (id: string, isOver: () => boolean): Promise<ExtItem | null> => {
    const installed = await ask.packages.find(id);
    const remembered = installed && installedPluginMetadata(installed.record);
    if (remembered !== null && read().connectionState !== 'connected') return remembered;
    try {
      return await lastingRead(() => ask.computer.read((calls) => calls.getExt(id)), isOver);
    } catch (error) {
      if (remembered === null && !isOver()) throw error;
      return remembered;
    }
  };
  /** Answers the delivery's id. */
  const post = ({ appId, params, href }: AppDeepLink, action: string, app: ExtItem): string => {
    if (fresh().length >= MOST_WAITING) throw tellUser('应用还没有处理之前的链接，请稍后再试', { code: 'app_link_queue_full' });
    const createdAt = clock.wall();
    const id = `mobile-${createdAt}-${++count}`;
    const expiresAt = createdAt + KEPT_MS;
    const made = { packageVersion: app.mobilePackageVersion || app.version, packageHash: app.mobileContentHash };
    waiting = [...waiting, { version: 1, id, appId, action, params, href, createdAt, expiresAt, ...made }];
    return id;
  };

  return {
    async openMobileAppLink(href, isWanted = () => true) {
      const link = parseAppDeepLink(href);
      if (link === null) throw tellUser('应用链接格式不正确');
      const { appId } = link;
      const { generation } = pool();
      const isOver = () => pool().generation !== generation || !isWanted();
      // An app's name alone opens it at once: whether it is still there is seen while it opens. An action needs what it declares now.
      const listed = link.action === null ? read().computerApps?.find(({ id }) => id === appId) : undefined;
      const app = listed ?? (await find(appId, isOver));
      if (isOver()) return { ok: false, code: 'context_changed' };
      if (app === null) {
        await ask.apps.showAppMenu({ id: appId, href: link.href });
        return { ok: false, code: 'app_not_installed' };
      }
      if (!app.hasMobileUi) throw tellUser('此应用暂未提供移动界面，可在电脑上打开');
      const { action, fallback } = resolveAppDeepLink(link, app.appLinks ?? readAppLinkContract({ id: appId }));
      const deliveryId = action === null ? null : post(link, action.action, app);
      pool().open(appId, app.name);
      ask.later.openApps.mailCame(appId);
      const status = deliveryId === null ? 'open_requested' : 'queued';
      return { ok: true, status, deliveryId, ...(fallback === undefined ? {} : { fallback }) };
    },
    pendingMobileAppLinks: (appId) => fresh().filter((link) => link.appId === appId),
    claimMobileAppLink(appId, id) {
      const left = fresh().filter((link) => link.appId !== appId || link.id !== id);
      const isThere = left.length < waiting.length;
      waiting = left;
      return isThere;
    },
  };
}
