import { Stack, useLocalSearchParams } from 'expo-router';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isName } from '../../../lib/json';
import { makeStyles } from '../../theme/make-styles';
import { SignedIn } from '../account/SignedIn';
import type { RowHandlers } from '../conversation-rows/RowView';
import { FollowedToolGroupStyle } from '../conversation/FollowedToolGroupStyle';
import { ConversationList } from '../conversation/list/ConversationList';
import { useSafeBack } from '../shell/back/use-safe-back';
import { usePageName } from '../shell/place/use-page-name';
import { shellTexts } from '../shell/texts';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { Button } from '../ui/Button';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { ScreenState } from '../ui/ScreenState';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import type { ArchiveFailure, ArchiveViewState } from './archive-session';
import { archiveTexts as texts } from './texts';
import { useArchive } from './use-archive';

/** What was said before the assistant's memory was made shorter, to be read only. */
export function SessionArchiveScreen() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const back = useSafeBack();
  useSurfaceTag('session-archive');
  usePageName(texts.title);
  const { sessionId, compactionId } = useLocalSearchParams();
  return (
    <SignedIn>
      <Stack.Screen options={{ headerShown: false }} />
      <View style={[styles.page, { paddingTop: top }]}>
        <View style={styles.bar}>
          <IconButton icon="chevron-left" label={shellTexts.back} onPress={back} />
          <Text variant="title" role="heading" numberOfLines={1} inBar style={styles.title}>
            {texts.title}
          </Text>
          <View style={styles.badge}>
            <Text variant="tiny" tone="quiet" inBar style={styles.badgeText}>
              {texts.badge}
            </Text>
          </View>
        </View>
        <Text variant="caption" tone="faint" style={styles.note}>
          {texts.note}
        </Text>
        {isName(sessionId) && isName(compactionId) ? (
          <Archive key={`${sessionId} ${compactionId}`} sessionId={sessionId} compactionId={compactionId} />
        ) : (
          <Failed why="not_found" />
        )}
      </View>
    </SignedIn>
  );
}

const nobody = () => undefined;
const readOnly: RowHandlers = {};
const GAP = 20;

function Archive({ sessionId, compactionId }: { readonly sessionId: string; readonly compactionId: string }) {
  const { bottom } = useSafeAreaInsets();
  const { state, loadOlder, retry } = useArchive(sessionId, compactionId);
  if (state.status === 'loading') return <ScreenState kind="loading" />;
  if (state.status === 'failed') return <Failed why={state.failure ?? 'network'} onRetry={() => void retry()} />;
  return (
    <FollowedToolGroupStyle>
      <ConversationList
        rows={state.rows}
        handlers={readOnly}
        aboveOldest={<OldestEnd state={state} onRetry={() => void retry()} />}
        endSpace={bottom + GAP}
        onOldest={() => void loadOlder()}
        isLoadingOlder={state.loadingOlder}
        onNewest={nobody}
      />
    </FollowedToolGroupStyle>
  );
}

/** Nothing could be read. What no longer exists is not asked for again. */
function Failed({ why, onRetry }: { readonly why: ArchiveFailure; readonly onRetry?: () => void }) {
  const styles = useStyles();
  return (
    <View style={styles.failed}>
      <Text tone="quiet" style={styles.centred}>
        {texts.failures[why]}
      </Text>
      {why !== 'not_found' && onRetry !== undefined && (
        <Button kind="secondary" label={texts.retry} onPress={onRetry} style={styles.retry} />
      )}
    </View>
  );
}

/** How it goes on further up. */
function OldestEnd({
  state: { loadingOlder, failure, hasOlder },
  onRetry,
}: {
  readonly state: ArchiveViewState;
  readonly onRetry: () => void;
}) {
  const styles = useStyles();
  if (loadingOlder) return <Spinner />;
  if (failure !== undefined) {
    return (
      <Pressable role="button" onPress={onRetry} style={styles.again}>
        <Text variant="caption" tone="faint" style={styles.centred}>
          {texts.failures[failure]}
        </Text>
        <Text variant="caption" tone="accent" style={styles.press}>
          {texts.pressToRetry}
        </Text>
      </Pressable>
    );
  }
  if (hasOlder) return null;
  return (
    <Text variant="caption" tone="faint">
      {texts.start}
    </Text>
  );
}

const useStyles = makeStyles(({ colors, spacing, size, noticeRoom }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  bar: {
    minHeight: size.touchMin,
    marginTop: noticeRoom,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingRight: spacing.md,
  },
  title: { flexShrink: 1, marginLeft: -spacing.xs },
  badge: { paddingHorizontal: 7, paddingVertical: 2, borderRadius: 10, backgroundColor: colors.inputFill },
  badgeText: { fontWeight: '600' },
  note: { paddingHorizontal: spacing.md, paddingBottom: 10, borderBottomWidth: 1, borderBottomColor: colors.hairline },
  failed: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.xl, padding: spacing.xxl, paddingBottom: 120 },
  centred: { textAlign: 'center', maxWidth: 320 },
  retry: { minWidth: 130 },
  again: { minHeight: size.touchMin, alignItems: 'center', justifyContent: 'center', gap: 2, paddingHorizontal: spacing.lg },
  press: { fontWeight: '600' },
}));
