import type { ReactNode } from 'react';
import { ScrollView, View, type LayoutChangeEvent } from 'react-native';
import type { SessionExtras, UsageLine } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import type { ExtrasKind } from '../conversation-sheets/extras/ExtrasSheet';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { CtxRing, ringPlace } from './CtxRing';
import { sessionToolbarVisibility, waitingCount } from './signs';
import { conversationTexts as texts } from './texts';

/** What stands behind the signs, and behind the name of the model. */
export type BehindTools = ExtrasKind | 'usage' | 'models';

interface ConversationToolsProps {
  readonly model: string | undefined;
  readonly extras: SessionExtras;
  readonly usage: UsageLine | null;
  /** Orvo works: the first answer brings the ring. */
  readonly isBusy: boolean;
  readonly onOpen: (what: BehindTools) => void;
  readonly onLayout: (event: LayoutChangeEvent) => void;
}

/** The model, and an icon for each thing that the session has. They join from the right end, where a place is kept for the ring. */
export function ConversationTools({ model, extras, usage, isBusy, onOpen, onLayout }: ConversationToolsProps) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  const { todos, subagents, changes } = extras;
  const signs = sessionToolbarVisibility(extras, usage);
  const waiting = waitingCount(extras);
  const helping = subagents.some(({ status }) => status === 'running');
  const opens = (what: BehindTools) => ({
    onPress() {
      onOpen(what);
    },
  });
  const shown = (
    <>
      {signs.queue && <Sign {...opens('queue')} icon="list" label={texts.queueCount(waiting)} count={waiting} />}
      {signs.todo && <Sign {...opens('todo')} icon="check-square" label={texts.todoCount(todos.length)} count={todos.length} />}
      {signs.subagent && (
        <Sign {...opens('subagent')} icon="users" label={texts.subagentCount(subagents.length)} count={subagents.length} lit={helping} />
      )}
      {signs.changes && (
        <Sign {...opens('changes')} icon="edit" label={texts.changes(changes.additions, changes.deletions)}>
          <Figure tone="ok">{`+${changes.additions}`}</Figure>
          <Figure tone="danger">{`-${changes.deletions}`}</Figure>
        </Sign>
      )}
      {signs.usage ? <CtxRing pct={usage?.ctxPercent ?? null} {...opens('usage')} /> : isBusy && <View style={ringPlace} />}
    </>
  );
  return (
    <View onLayout={onLayout} style={styles.tools}>
      <View style={[styles.model, !isRoomy && styles.whole]}>
        <Pressable role="button" aria-label={texts.currentModel(model ?? texts.none)} {...opens('models')} style={styles.target}>
          <View style={styles.cap}>
            <Text variant="caption" numberOfLines={1} inBar>
              {model ?? texts.model}
            </Text>
          </View>
        </Pressable>
      </View>
      {isRoomy ? (
        shown
      ) : (
        <ScrollView horizontal showsHorizontalScrollIndicator={false} keyboardShouldPersistTaps="handled" style={styles.aside}>
          {shown}
        </ScrollView>
      )}
    </View>
  );
}

interface SignProps {
  readonly icon: IconName;
  readonly label: string;
  readonly count?: number;
  /** Something of it goes on right now. */
  readonly lit?: boolean;
  readonly onPress: () => void;
  readonly children?: ReactNode;
}

function Sign({ icon, label, count, lit = false, onPress, children }: SignProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={label} onPress={onPress} style={styles.sign}>
      <Icon name={icon} size={18} color={lit ? colors.accentBright : colors.text2} />
      {count !== undefined && <Figure tone={lit ? 'accent' : 'quiet'}>{String(count)}</Figure>}
      {children}
    </Pressable>
  );
}

function Figure({ tone, children }: { readonly tone: 'ok' | 'danger' | 'accent' | 'quiet'; readonly children: string }) {
  return (
    <Text variant="tiny" tone={tone} inBar style={useStyles().figure}>
      {children}
    </Text>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  tools: {
    minHeight: 41,
    flexDirection: 'row',
    justifyContent: 'flex-end',
    alignItems: 'center',
    gap: spacing.xxs,
    paddingHorizontal: spacing.md,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  model: { flexGrow: 1, flexShrink: 1, flexBasis: 90, alignItems: 'flex-start' },
  // Where letters are large not all signs have room beside the model.
  whole: { flexShrink: 0, flexBasis: 'auto', maxWidth: '60%' },
  aside: { flexGrow: 0, flexShrink: 1 },
  // Easier to hit than the name is high.
  target: { minHeight: size.touchMin, marginVertical: -2, maxWidth: 170, justifyContent: 'center' },
  cap: {
    minHeight: 28,
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderRadius: 14,
    backgroundColor: colors.inputFill,
  },
  sign: {
    minWidth: size.touchMin,
    height: size.touchMin,
    marginVertical: -2,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    paddingHorizontal: 6,
  },
  figure: { fontWeight: '600', fontVariant: ['tabular-nums'] },
}));
