// The text that names the running build on screen, in diagnostics and in traces.
import type { AppConfig } from '../../../platform/app-config/port';

export const buildStampOf = ({ buildStamp }: Pick<AppConfig, 'buildStamp'>): string => buildStamp || 'dev-local';
