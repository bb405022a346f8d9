import { CONNECTION_COPY } from '../../features/control-plane/core/copy/copy';
import type { DialogButton, ShowDialog } from '../../platform/dialog/port';
import type { ChatStatusEntry } from './chat-status-registry';
import { statusTexts } from './texts';

interface StatusDetails {
  readonly showDialog: ShowDialog;
  readonly entry: ChatStatusEntry;
  readonly invoke: (entry: ChatStatusEntry, index: number) => Promise<boolean>;
  readonly onFailure: (error: unknown) => void;
}

/** The connection's buttons speak the phone's language, most others only one. */
const closeBeside = (label: string) => (/[\u3400-\u9fff]/.test(label) ? statusTexts.close : CONNECTION_COPY.en.relayReceipt.close);

/** Tells the whole notice and offers what helps, at most three buttons a page. */
export function showStatusDetails(details: StatusDetails, start = 0): void {
  const { showDialog, entry, invoke, onFailure } = details;
  const { text, details: message, actions = [] } = entry.notice;
  const end = actions.length - start > 2 ? start + 1 : actions.length;
  const shown = actions.slice(start, end);
  const buttons = shown.map(({ label, closes }, offset): DialogButton => ({
    text: label,
    style: closes ? 'cancel' : start + offset === 0 ? 'primary' : 'default',
    onPress: () => {
      invoke(entry, start + offset).catch(onFailure);
    },
  }));
  if (end < actions.length)
    buttons.push({
      text: statusTexts.moreActions,
      onPress: () => {
        showStatusDetails(details, end);
      },
    });
  if (!shown.some(({ closes }) => closes)) buttons.push({ text: closeBeside(shown[0]?.label ?? text), style: 'cancel' });
  showDialog({ title: text, ...(message && message !== text ? { message } : {}), buttons, dismissable: true });
}
