import type { RuntimeConfig } from '../../core/runtime-config';
import type { UiData } from '../../core/state';
import type { RuntimeContext } from '../context';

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
}

/** The way to the chosen computer. */
export function wireConnection({ domains, read, submit, resources, log }: RuntimeContext): ConnectionServices {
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
  };
}
