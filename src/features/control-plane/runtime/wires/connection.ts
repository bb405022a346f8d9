import type { UiData } from '../../core/state';
import type { RuntimeContext } from '../context';

export interface ConnectionServices {
  readonly actions: {
    /** Nothing reaches a computer yet: a chosen one is shown as not connected. */
    connect(): Promise<void>;
  };
  /** Within a commit: stops what the new way does without. */
  capturePreferenceChange(preference: UiData['remotePreference']): void;
  recoverPreference(preference: UiData['remotePreference']): void;
}

/** The way to the chosen computer. */
export function wireConnection({ domains, read, submit, resources, log }: RuntimeContext): ConnectionServices {
  const connect = async () => {
    if (read().selectedDeviceId !== null) await submit([domains.connection.failed(false)]);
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
