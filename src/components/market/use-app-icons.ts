import { useEffect, useEffectEvent } from 'react';
import { entryOf } from '../../../lib/records';
import type { AppIcon, ExtItem } from '../../features/control-plane/clients/model/mini-app-records';
import { useOrvoStore } from '../shell/app-core';

/** Has the icons of these apps brought into the store. Where one fails, a sign stands until somebody looks again. */
export function useAppIcons(apps: readonly ExtItem[]): void {
  const load = useOrvoStore((state) => state.loadAppIcon);
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  const begin = useEffectEvent(() => {
    for (const app of apps) load(app).catch(() => undefined);
  });
  const versions = apps.map(({ id, version, mobileContentHash }) => `${id} ${mobileContentHash || version}`).join();
  useEffect(() => {
    if (connected) begin();
  }, [connected, versions]);
}

/** The icon of one app, if the computer has it. */
export function useAppIcon(id: string): AppIcon | null {
  const own = useOrvoStore((state) => state.computerApps?.find((app) => app.id === id));
  useAppIcons(own === undefined ? [] : [own]);
  return useOrvoStore((state) => entryOf(state.appIcons, id)?.icon ?? null);
}
