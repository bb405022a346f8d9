// Every reason to connect ends here: one attempt at a time, and after four that failed the user is asked.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { RuntimeConfig } from '../core/runtime-config';
import type { UiData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

/** A moment on both clocks. */
export interface Stamp {
  readonly wall: number;
  readonly monotonic: number;
}

export interface RecoveryRequest {
  /** Where the computer was last seen. */
  readonly config?: RuntimeConfig;
  readonly budget?: RequestBudget;
  /** When the cause happened: the time limit counts from there. */
  readonly since?: Stamp;
}

export interface Recovery {
  /** `reason` is one of `RecoveryReason`. Settles when the attempt has ended; whether it worked is in the store. */
  request(reason: string, options?: RecoveryRequest): Promise<void>;
  /** What the user does after recovery has given up begins anew. */
  beginEpisode(): void;
  /** Connected, live and in step. */
  hasHealthyPath(): boolean;
  connect(config?: RuntimeConfig): Promise<void>;
  /** The app is back in front. */
  reconcileForegroundTransport(): Promise<void>;
  /** The app has been away for too long. */
  suspendTransport(): void;
  preferenceChanged(preference: UiData['remotePreference']): Promise<void>;
}

/** Nothing reaches a computer yet: a chosen one is shown as not connected. */
export function createRecovery({ domains, read, submit, canRecover }: Core, _ask: Ask): Recovery {
  const connect = async () => {
    if (read().selectedDeviceId === null) return;
    await submit([domains.connection.failed(), domains.ui.notice('recovery', '还没有连上这台电脑，已保存的内容可以照常查看。')]);
  };
  const whenAllowed = async () => {
    if (canRecover()) await connect();
  };
  return {
    request: whenAllowed,
    beginEpisode: () => undefined,
    hasHealthyPath: () => read().connectionState === 'connected',
    connect,
    reconcileForegroundTransport: whenAllowed,
    suspendTransport() {
      void submit([domains.connection.health('offline')], { givesUp: 'background' });
    },
    preferenceChanged: whenAllowed,
  };
}
