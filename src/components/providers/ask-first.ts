import { showDialog } from '../../platform/dialog';
import type { DialogButton } from '../../platform/dialog/port';
import { providerTexts as texts } from './texts';

/** Before something changes at a provider: `answer` does it. */
export function askFirst(title: string, message: string, answer: DialogButton): void {
  showDialog({ title, message, buttons: [{ text: texts.cancel, style: 'cancel' }, answer] });
}
