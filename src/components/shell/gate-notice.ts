import type { DevicePickerPhase } from '../../features/control-plane/account/model/device-picker';
import type { DeviceData } from '../../features/control-plane/core/state';
import type { ChatStatusNotice } from '../status/chat-status-registry';
import { shellTexts } from './texts';

const texts = shellTexts.gate;

/** Why a signed-in user without a computer cannot go on. It comes before other notices of its kind. */
export function gateNotice(
  selection: DeviceData['deviceSelectionState'],
  message: string | null,
  phase: DevicePickerPhase,
  retry: () => void,
): ChatStatusNotice {
  if (selection === 'loading') return { kind: 'progress', priority: 90, text: texts.reading };
  if (selection === 'error')
    return { kind: 'error', priority: 110, text: message || texts.unreadable, actions: [{ label: texts.readAgain, onPress: retry }] };
  return phase === 'empty'
    ? { kind: 'offline', priority: 90, text: texts.install, details: texts.installDetails }
    : { kind: 'offline', priority: 90, text: texts.choose, details: texts.chooseDetails };
}
