import { useEffect, useEffectEvent } from 'react';
import { entryOf } from '../../../lib/records';
import type { AppIcon, ExtItem } from '../../features/control-plane/clients/model/mini-app-records';
import { useApp } from '../shell/app-core';

/** Has the icons of these apps brought into the store. Where one fails, a sign stands until somebody looks again. */
export function useAppIcons(apps: readonly ExtItem[]): void {
  const load = useApp((state) => state.loadAppIcon);
  const connected = useApp((state) => state.connectionState === 'connected');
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
  const own = useApp((state) => state.computerApps?.find((app) => app.id === id));
  useAppIcons(own === undefined ? [] : [own]);
  return useApp((state) => entryOf(state.appIcons, id)?.icon ?? null);
}
