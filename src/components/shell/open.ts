import { LINK_METRICS_VIEW } from '../../features/app-shell/app-view-pool';
import { buildStampOf } from '../../features/control-plane/core/build-stamp';
import { appConfig } from '../../platform/app-config';
import { useCore } from './app-core';

/** The connection history lies above the pages, not among them. */
export function useOpenFailureHistory(): () => void {
  const { appViews } = useCore();
  return () => {
    appViews.getState().open(LINK_METRICS_VIEW);
  };
}

export const websiteUrl = appConfig.websiteUrl || 'https://orvo.example';
export const BUILD_STAMP = buildStampOf(appConfig);
