import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { askInDialog } from '../../platform/dialog';

/** Whether the user wants to pay for a file that only the paid pool can bring here. */
export function askToDownload(lines: readonly string[]): Promise<boolean> {
  const { workHistory, heavy } = deviceCopy();
  return askInDialog({
    title: workHistory.download,
    message: lines.join('\n'),
    buttons: [
      { text: heavy.back, style: 'cancel' },
      { text: workHistory.download, style: 'primary' },
    ],
  });
}
