import type { RuntimeConfig } from '../../core/runtime-config';
import type { UiData } from '../../core/state';
import type { RuntimeContext } from '../context';
import type { ConnectionWatch } from '../platform-bindings';
import type { RuntimeServices } from './wire-services';

export interface ConnectionServices {
  readonly actions: {
    /**
     * Nothing reaches a computer yet: a chosen one is shown as not connected. `config` says where it was last seen.
     * Whether it answers is in the store; nothing is thrown.
     */
    connect(config?: RuntimeConfig): Promise<void>;
  };
  /** Within a commit: stops what the new way does without. */
  capturePreferenceChange(preference: UiData['remotePreference']): void;
  recoverPreference(preference: UiData['remotePreference']): void;
  /** How the connection follows the app's place in front or behind, and the network. */
  readonly watch: ConnectionWatch;
}

/** The way to the chosen computer. */
export function wireConnection(context: RuntimeContext, services: RuntimeServices): ConnectionServices {
  const { domains, read, submit, resources, log, canRecover } = context;
  const connect = async () => {
    if (read().selectedDeviceId === null) return;
    await submit([domains.connection.failed(false), domains.ui.notice('recovery', '还没有连上这台电脑，已保存的内容可以照常查看。')]);
  };
  return {
    actions: { connect },
    capturePreferenceChange(preference) {
      if (preference !== 'tunnel') return;
      resources.capture('recovery');
      resources.capture('rtc');
    },
    recoverPreference(preference) {
      log('mode', preference === 'webrtc' ? '手动选择：蜂窝直连' : '手动选择：Orvo 邮局');
      void connect();
    },
    watch: {
      hasHealthyPath: () => read().connectionState === 'connected',
      suspend() {
        services.hydration.suspend();
        void submit([domains.connection.health('offline')], () => {
          for (const name of ['recovery', 'read', 'access', 'source'] as const) resources.capture(name);
        });
      },
      reconcileForeground() {
        if (!read().hydrated) void services.hydration.resumeForeground();
        else if (canRecover()) void connect();
      },
      reevaluateLan() {
        if (canRecover()) void connect();
      },
    },
  };
}
