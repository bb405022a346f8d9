import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { showDialog } from '../../platform/dialog';

/** Whether the user wants to pay for a file that only the paid pool can bring here. */
export const askToDownload = (lines: readonly string[]): Promise<boolean> =>
  new Promise((resolve) => {
    const { workHistory, heavy } = deviceCopy();
    const answer = (text: string, style: 'cancel' | 'primary') => ({
      text,
      style,
      onPress: () => {
        resolve(style === 'primary');
      },
    });
    showDialog({
      title: workHistory.download,
      message: lines.join('\n'),
      buttons: [answer(heavy.back, 'cancel'), answer(workHistory.download, 'primary')],
    });
  });
