// Configurations made for one call of a mini app, after the direct way to the computer has been prepared.
import { bindRequestBudget, getRequestBudget } from '../../../../../lib/request-budget';
import type { RuntimeConfig } from '../../core/runtime-config';

const prepared = new WeakSet<RuntimeConfig>();

/** A copy whose calls do not wait for a direct way again. It keeps its budget; copies of it are not prepared. */
export function withPreparedDirectTransport(config: RuntimeConfig): RuntimeConfig {
  const budget = getRequestBudget(config);
  const copy = budget === undefined ? { ...config } : bindRequestBudget(config, budget);
  prepared.add(copy);
  return copy;
}

export function isPreparedDirectConfig(config: RuntimeConfig): boolean {
  return prepared.has(config);
}
