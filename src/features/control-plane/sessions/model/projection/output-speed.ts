// How fast a model writes, measured on finished messages that are long enough to say something.
import type { SessionProjection } from './session-projection';
import type { MessageUsage } from './session-records';

const LEAST_TOKENS = 20;
const LEAST_MS = 500;

export function tokensPerMinute(outputTokens: number | undefined, startedAt: number | undefined, endedAt: number): number | undefined {
  if (outputTokens === undefined || startedAt === undefined) return undefined;
  const windowMs = endedAt - startedAt;
  return outputTokens >= LEAST_TOKENS && windowMs >= LEAST_MS ? outputTokens / (windowMs / 60_000) : undefined;
}

export function outputSpeed(
  { id, usage }: { readonly id: string; readonly usage?: MessageUsage },
  startedAt: number | undefined,
  endedAt: number,
): SessionProjection['speedSample'] {
  const tokensPerMin = tokensPerMinute(usage?.outputTokens, startedAt, endedAt);
  if (usage === undefined || startedAt === undefined || tokensPerMin === undefined) return null;
  return { messageId: id, outputTokens: usage.outputTokens, windowMs: endedAt - startedAt, tokensPerMin };
}
