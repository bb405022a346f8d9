import { memo, type ReactNode } from 'react';
import type {
  ChatRow,
  ErrorRow as Failed,
  HeldRow as Held,
  UserRow as Sent,
} from '../../features/control-plane/sessions/model/rows/chat-row';
import { heldRowMessageId } from '../../features/control-plane/sessions/model/rows/row-cache';
import { AssistantRow, type AnswerPart } from './AssistantRow';
import { ErrorRow } from './ErrorRow';
import { FallbackRow } from './FallbackRow';
import { HeldRow } from './HeldRow';
import { ImageGroupRow, ImageRow } from './ImageRows';
import { MessageTarget } from './MessageTarget';
import type { OpenArchive } from './records/ArchiveLink';
import { CompactionSummaryRow } from './records/CompactionSummaryRow';
import { CompactRow } from './records/CompactRow';
import { JobRow } from './records/JobRow';
import { NoticeRow } from './records/NoticeRow';
import { PermissionRow } from './records/PermissionRow';
import { QuestionRow } from './records/QuestionRow';
import { TodoRow } from './records/TodoRow';
import { SubagentRow } from './tools/SubagentRow';
import { TaskSpawnRow } from './tools/TaskSpawnRow';
import { ToolGroupRow } from './tools/ToolGroupRow';
import type { StopSubagent } from './tools/use-stopping';
import { UserRow } from './UserRow';

/** What rows can set off. Without its handler a row shows no control for it. */
export interface RowHandlers {
  readonly onQueryUnknown?: (row: Sent) => void;
  readonly onRetryFailed?: (row: Sent) => void;
  readonly onLongPressRow?: (row: ChatRow) => void;
  readonly onRetryError?: (row: Failed) => void;
  readonly onRecharge?: () => void;
  readonly onOpenArchive?: OpenArchive;
  readonly onRecallHeld?: (row: Held) => void;
  readonly onStopSubagent?: StopSubagent;
}

const none: RowHandlers = {};

interface RowViewProps {
  readonly row: ChatRow;
  readonly part?: AnswerPart | undefined;
  /** The same object as long as nothing changes, or every row is drawn again. */
  readonly handlers?: RowHandlers;
}

/** Turns a row into what is seen of it. */
export const RowView = memo(function RowView({ row, part, handlers = none }: RowViewProps): ReactNode {
  const { onQueryUnknown, onRetryFailed, onLongPressRow, onRecallHeld } = handlers;
  switch (row.kind) {
    case 'user': {
      const query =
        onQueryUnknown &&
        (() => {
          onQueryUnknown(row);
        });
      const retry =
        onRetryFailed &&
        (() => {
          onRetryFailed(row);
        });
      return (
        <MessageTarget row={row} onLongPressRow={onLongPressRow} onPress={row.unconfirmed ? query : row.failed ? retry : undefined}>
          <UserRow row={row} onQueryUnknown={query} onRetryFailed={retry} />
        </MessageTarget>
      );
    }
    case 'assistant':
      return (
        <MessageTarget row={row} goesOn={part?.last === false} onLongPressRow={onLongPressRow}>
          <AssistantRow row={row} part={part} />
        </MessageTarget>
      );
    case 'held':
      return (
        <MessageTarget row={row} onLongPressRow={onLongPressRow}>
          <HeldRow
            row={row}
            onRecall={
              onRecallHeld && heldRowMessageId(row.id) !== null
                ? () => {
                    onRecallHeld(row);
                  }
                : undefined
            }
          />
        </MessageTarget>
      );
    case 'tool-group':
      return <ToolGroupRow row={row} />;
    case 'image-group':
      return <ImageGroupRow row={row} />;
    case 'task-spawn':
      return <TaskSpawnRow row={row} />;
    case 'subagent':
      return <SubagentRow row={row} onStop={handlers.onStopSubagent} />;
    case 'permission':
      return <PermissionRow row={row} />;
    case 'question':
      return <QuestionRow row={row} />;
    case 'error':
      return <ErrorRow row={row} onRetry={handlers.onRetryError} onRecharge={handlers.onRecharge} />;
    case 'compact':
      return <CompactRow row={row} onOpenArchive={handlers.onOpenArchive} />;
    case 'compaction-summary':
      return <CompactionSummaryRow row={row} onOpenArchive={handlers.onOpenArchive} />;
    case 'todo':
      return <TodoRow row={row} />;
    case 'notice':
      return <NoticeRow row={row} />;
    case 'job':
      return <JobRow row={row} />;
    case 'image':
      return <ImageRow row={row} />;
    case 'fallback':
      return <FallbackRow row={row} />;
    default: {
      // Saved by a newer version of the app.
      const { id, kind } = row as ChatRow;
      return <FallbackRow row={{ kind: 'fallback', id, rawType: kind, text: '' }} />;
    }
  }
});
