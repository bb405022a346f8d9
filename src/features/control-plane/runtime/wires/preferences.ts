import type { RuntimeContext } from '../context';
import { createUiActions, type UiActions } from '../ui-actions';
import type { RuntimeServices } from './wire-services';

export interface PreferenceServices {
  readonly actions: UiActions;
}

/** What the user sets by hand. */
export function wirePreferences(context: RuntimeContext, services: RuntimeServices): PreferenceServices {
  const { deps, domains, clock, log, read, submit } = context;
  const actions = createUiActions({
    ui: domains.ui,
    read,
    submit: (command, capture) => submit([command], capture),
    submitPinned: (command) => submit([command, domains.conversations.reorderPinned()]),
    storage: deps.storage,
    now: clock.wall,
    capturePreferenceChange(preference) {
      services.connection.capturePreferenceChange(preference);
    },
    recoverPreference(preference) {
      services.connection.recoverPreference(preference);
    },
    onBackgroundError() {
      log('probe', '界面偏好保存失败', false);
    },
  });
  return { actions };
}
