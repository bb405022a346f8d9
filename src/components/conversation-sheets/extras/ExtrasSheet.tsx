import type { SessionExtras } from '../../../features/control-plane/sessions/model/rows/chat-row';
import type { StopSubagent } from '../../conversation-rows/tools/use-stopping';
import { useOpenModal } from '../../shell/use-open-modal';
import { SheetModal } from '../../status/SheetModal';
import { ChangesList } from './ChangesList';
import { QueueList } from './QueueList';
import { SubagentList } from './SubagentList';
import { extrasTexts as texts } from './texts';
import { TodoList } from './TodoList';

/** What a session has besides its messages. */
export type ExtrasKind = 'queue' | 'todo' | 'subagent' | 'changes';

interface ExtrasSheetProps {
  readonly kind: ExtrasKind | null;
  readonly extras: SessionExtras;
  readonly onStop: StopSubagent | undefined;
  readonly onClose: () => void;
}

const lists = { queue: QueueList, todo: TodoList, subagent: SubagentList, changes: ChangesList };

/** The list behind one of the signs above a conversation. */
export function ExtrasSheet({ kind, extras, onStop, onClose }: ExtrasSheetProps) {
  useOpenModal('extras', kind !== null);
  if (kind === null) return null;
  const List = lists[kind];
  return (
    <SheetModal title={texts.titles[kind]} beside={texts.dismiss} onClose={onClose} close={texts.close} most="62%">
      <List extras={extras} onStop={onStop} onClose={onClose} />
    </SheetModal>
  );
}
