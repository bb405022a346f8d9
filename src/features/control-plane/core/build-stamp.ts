// The text that names the running build on screen, in diagnostics and in traces.
import type { AppConfig } from '../../../platform/app-config/port';

export const buildStampOf = ({ buildStamp }: Pick<AppConfig, 'buildStamp'>): string => buildStamp || 'dev-local';

/** Builds made for automatic testing; only they record checkpoint traces. */
export const isTestBuild = (stamp: string): boolean => /^test-[0-9a-f]{7,40}-p\d+$/.test(stamp);
