// When the app speaks of its connection: while trouble lasts, and from when recovery has given up until it has worked.
import { useEffect, useState } from 'react';
import type { ConnectionCopy } from '../../features/control-plane/core/copy/copy';
import { clock } from '../../platform/clock';
import type { ChatStatusNotice } from './chat-status-registry';
import { healthTrouble, isReady, standingHealthNotice, troubleNotice, type HealthFacts, type HealthTrouble } from './health-notice';
import { usePreparationNotice } from './use-preparation-notice';

const BANNER_DELAY_MS = 5000;
/** Until the pill has faded. */
const RECOVERY_HOLD_MS = 1420;
const LATCH_RELEASE_MS = 1200;

export interface HealthNoticeOptions {
  /** Whose connection it is. Each change of account, service or computer brings a text never seen before. */
  readonly scope: string;
  /** Asked only when there is something to say: finding out the language takes a while. */
  readonly copy: () => ConnectionCopy;
  readonly foreground: boolean;
  /** A mini app covers the pages. */
  readonly appInFront: boolean;
  /** `recovering`: the notice that was pressed said that recovery had given up. `latch` keeps that notice while it begins anew. */
  readonly retry: (recovering: boolean, latch: () => void) => void;
  readonly chooseDevice: () => void;
  /** Called while lasting trouble shows. */
  readonly noteTrouble: () => void;
}

export function useHealthNotice(facts: HealthFacts, options: HealthNoticeOptions): ChatStatusNotice | null {
  const { scope, copy, foreground, appInFront, retry, chooseDevice, noteTrouble } = options;
  const [recovering, latch] = useRecoveryLatch(facts, scope);
  const trouble = healthTrouble(facts);
  const lasting = usePreparationNotice(trouble !== null, {
    delayMs: BANNER_DELAY_MS,
    recoveryMs: RECOVERY_HOLD_MS,
    enabled: foreground,
    scopeKey: scope,
  });
  const isWell = isReady(facts) && facts.fence === 'none';
  const [last, setLast] = useState<{ readonly scope: string; readonly trouble: HealthTrouble } | null>(null);
  if (trouble !== null && (last?.trouble !== trouble || last.scope !== scope)) setLast({ scope, trouble });
  if (isWell && last !== null) setLast(null);
  useEffect(() => {
    if (foreground && lasting && trouble !== null) noteTrouble();
  }, [foreground, lasting, trouble, noteTrouble]);

  if (!foreground || !facts.signedIn || (!facts.hydrated && !recovering)) return null;
  const actions = {
    chooseDevice,
    retry: () => {
      retry(recovering, latch);
    },
  };
  const standing = standingHealthNotice(facts, { recovering, appInFront }, copy, actions);
  if (standing !== null) return standing;
  if (!lasting || isWell) return null;
  const shown = trouble ?? (last?.scope === scope ? last.trouble : null);
  return shown === null ? null : troubleNotice(shown, facts.error, copy(), actions);
}

/** Recovery that gave up stays on screen, also while it begins anew, until the link has been ready for a moment. */
function useRecoveryLatch(facts: HealthFacts, scope: string): readonly [boolean, () => void] {
  const { exhausted, signedIn, hasDevice } = facts;
  const ready = isReady(facts);
  const [latchedFor, setLatchedFor] = useState<string | null>(null);
  const latched = latchedFor === scope;
  if (!latched) {
    if (exhausted && signedIn && hasDevice && !ready) setLatchedFor(scope);
    else if (latchedFor !== null) setLatchedFor(null);
  }
  useEffect(() => {
    if (!latched || !ready) return undefined;
    return clock.schedule(() => {
      setLatchedFor(null);
    }, LATCH_RELEASE_MS);
  }, [latched, ready, exhausted, signedIn, hasDevice]);
  return [
    latched,
    () => {
      setLatchedFor(scope);
    },
  ];
}
