import { LINK_METRICS_VIEW, useAppViewPool } from '../../features/app-shell/app-view-pool';
import { buildStampOf } from '../../features/control-plane/core/build-stamp';
import { appConfig } from '../../platform/app-config';

/** The connection history lies above the pages, not among them. */
export const openFailureHistory = () => {
  useAppViewPool.getState().open(LINK_METRICS_VIEW);
};

export const websiteUrl = appConfig.websiteUrl || 'https://orvo.example';
export const buildStamp = buildStampOf(appConfig);
