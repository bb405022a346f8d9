// What holding down a row of the history offers.
import type { Conversation } from '../../features/control-plane/sessions/model/state/conversation';
import type { WorkspaceMetaPatch } from '../../features/control-plane/sessions/workspaces';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import type { HeldWorkspace } from './HistoryRow';
import { historyTexts as texts } from './texts';

const cancel = { text: texts.cancel, style: 'cancel' } as const;

interface SessionDeeds {
  readonly isPinned: boolean;
  readonly onPin: () => void;
  readonly onRename: () => void;
  /** The user has said yes. */
  readonly onDelete: () => void;
}

export function showSessionMenu({ title }: Conversation, { isPinned, onPin, onRename, onDelete }: SessionDeeds): void {
  const askToDelete = () => {
    showDialog({
      title: texts.deleteTitle,
      message: texts.deleteQuestion(title || texts.unnamed),
      buttons: [cancel, { text: texts.delete, style: 'destructive', onPress: onDelete }],
    });
  };
  showDialog({
    title: title || texts.unnamed,
    dismissable: true,
    buttons: [
      { text: isPinned ? texts.unpin : texts.pin, onPress: onPin },
      { text: texts.rename, onPress: onRename },
      { text: texts.delete, style: 'destructive', onPress: askToDelete },
      cancel,
    ],
  });
}

export function showWorkspaceMenu({ path, name, pinned, isCurrent }: HeldWorkspace, mark: (patch: WorkspaceMetaPatch) => void): void {
  const pin = () => {
    mark({ pinned: pinned ? null : clock.wall() });
  };
  const remove = () => {
    mark({ removed: true });
  };
  showDialog({
    title: name,
    message: path,
    dismissable: true,
    buttons: [
      { text: pinned ? texts.unpin : texts.pinWorkspace, onPress: pin },
      // The current one is listed in any case.
      ...(isCurrent ? [] : [{ text: texts.removeWorkspace, style: 'destructive', onPress: remove } as const]),
      cancel,
    ],
  });
}
