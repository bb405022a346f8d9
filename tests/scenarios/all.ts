import { loadFolder } from '../load-folder';
import type { Scenario } from './scenario';

/** Every scenario by its name: one file of this folder each, which exports `scenario`. */
export const allScenarios = () => loadFolder<Scenario>(new URL('.', import.meta.url), 'scenario');
