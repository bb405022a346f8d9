import type { AppConfig } from './port';
import { readSettings } from './read-settings';

export function createMemoryAppConfig(settings: Partial<AppConfig> = {}): AppConfig {
  return readSettings(settings);
}
