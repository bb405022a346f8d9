import type { DialogButton, ShowDialog } from '../../platform/dialog/port';
import type { ChatStatusEntry } from './chat-status-registry';
import { statusTexts } from './texts';

interface StatusDetails {
  readonly showDialog: ShowDialog;
  readonly entry: ChatStatusEntry;
  readonly invoke: (entry: ChatStatusEntry, index: number) => Promise<boolean>;
  readonly onFailure: (error: unknown) => void;
}

/** Tells the whole notice and offers what helps, at most three buttons a page. */
export function showStatusDetails(details: StatusDetails, start = 0): void {
  const { showDialog, entry, invoke, onFailure } = details;
  const { text, details: message, actions = [] } = entry.notice;
  const end = actions.length - start > 2 ? start + 1 : actions.length;
  const buttons = actions.slice(start, end).map(({ label }, offset): DialogButton => ({
    text: label,
    style: start + offset === 0 ? 'primary' : 'default',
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
  showDialog({
    title: text,
    message: message || text,
    buttons: [...buttons, { text: statusTexts.close, style: 'cancel' }],
    dismissable: true,
  });
}
