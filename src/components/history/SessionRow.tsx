import { memo } from 'react';
import { View } from 'react-native';
import { entryOf } from '../../../lib/records';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { conversationDotState, type DotState } from '../../features/control-plane/sessions/model/session-groups';
import type { Conversation } from '../../features/control-plane/sessions/model/state/conversation';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { RowName } from '../ui/rows/RowName';
import { StatusDot } from '../ui/StatusDot';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import type { RowActions } from './HistoryRow';
import { RowTarget } from './RowTarget';
import { historyTexts as texts } from './texts';

interface SessionRowProps {
  readonly conversation: Conversation;
  /** How long ago something happened in it, in words. */
  readonly age: string;
  /** Where no workspace stands above it. */
  readonly workspaceName: string | undefined;
  readonly actions: RowActions;
}

/** One session: how it stands, its name, and when something last happened in it. */
export const SessionRow = memo(function SessionRow({ conversation, age, workspaceName, actions }: SessionRowProps) {
  const styles = useStyles();
  const dot = useOrvoStore((state) => dotOf(state, conversation));
  const pinned = useOrvoStore(({ pinnedSessionIds }) => pinnedSessionIds.has(conversation.id));
  const title = conversation.title.trim() || texts.unnamed;
  const isTagged = workspaceName !== undefined;
  const facts = (
    <>
      {workspaceName && <Tag text={workspaceName} style={styles.workspace} />}
      {dot === 'ask' && <Tag tone="warn" text={texts.dots.ask} />}
      {pinned && <Tag text={texts.pinned} />}
    </>
  );
  const name = <RowName style={[styles.title, (dot === 'ask' || dot === 'unread') && styles.calls]}>{title}</RowName>;
  const time = (
    <Text variant="caption" tone="faint" numberOfLines={1} style={styles.time}>
      {age}
    </Text>
  );
  const isRoomy = useIsRoomy();
  const inTwoLines = isTagged || !isRoomy;
  return (
    <RowTarget
      taps={actions.taps}
      tapKey={`session:${conversation.id}`}
      spoken={texts.sessionSpoken(title, texts.dots[dot], age)}
      style={[styles.row, !isTagged && styles.nested, inTwoLines && styles.tall]}
      onPress={() => {
        actions.openSession(conversation.id);
      }}
      onLongPress={() => {
        actions.handleLongPress(conversation);
      }}
    >
      <StatusDot tone={dotTones[dot]} style={inTwoLines && styles.high} />
      {inTwoLines ? (
        <View style={styles.lines}>
          {name}
          <View style={styles.facts}>
            {facts}
            <View style={styles.gap} />
            {time}
          </View>
        </View>
      ) : (
        <>
          {name}
          {facts}
          {time}
        </>
      )}
    </RowTarget>
  );
});

type Asked = Pick<RuntimeData, 'pendingPermissionsByConversation' | 'pendingQuestionsByConversation' | 'conversationReadAtById'>;

function dotOf(state: Asked, conversation: Conversation): DotState {
  const { id } = conversation;
  const marks = state.conversationReadAtById;
  const permissions = entryOf(state.pendingPermissionsByConversation, id)?.length ?? 0;
  const questions = entryOf(state.pendingQuestionsByConversation, id)?.length ?? 0;
  return conversationDotState(conversation, permissions + questions, entryOf(marks, id) ?? entryOf(marks, '') ?? 0);
}

const dotTones = { ask: 'warn', error: 'danger', running: 'accent', unread: 'ok', read: 'quiet' } as const;

const useStyles = makeStyles(({ spacing }) => ({
  row: { gap: 10, paddingVertical: spacing.xs },
  nested: { paddingLeft: 24 },
  tall: { minHeight: 60, alignItems: 'flex-start', paddingVertical: 7 },
  high: { marginTop: 8 },
  lines: { flex: 1, minWidth: 0, gap: 3 },
  title: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  calls: { fontWeight: '600' },
  facts: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  workspace: { maxWidth: 72 },
  gap: { flex: 1 },
  time: { flexShrink: 0 },
}));
