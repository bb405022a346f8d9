import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { WorkHistory } from '../../features/control-plane/prompts/model/work-history';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { plainText } from '../rich-text/plain-text';
import { useOrvoStore } from '../shell/app-core';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { useWorkHistory } from './use-work-history';

/** Copies the computer's latest sessions to the phone, and lists what the phone has. */
export function WorkHistorySync({ onOpen }: { readonly onOpen: (id: string) => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [{ workHistory: copy }] = useState(() => deviceCopy());
  const { busy, message, kept, sync } = useWorkHistory(copy);
  return (
    <View style={styles.block}>
      <Pressable role="button" aria-busy={busy} disabled={busy} onPress={() => void sync()} style={styles.button}>
        {busy ? <Spinner size={16} /> : <Icon name="refresh" size={16} color={colors.accentBright} />}
        <Text variant="label" tone="accent" style={styles.label}>
          {busy ? copy.syncing : copy.recent}
        </Text>
      </Pressable>
      {message !== '' && (
        <Text variant="caption" tone="quiet" aria-live="polite" style={styles.message}>
          {message}
        </Text>
      )}
      {kept !== null && <Kept sessions={kept.sessions} unnamed={copy.unnamed} onOpen={onOpen} />}
    </View>
  );
}

interface KeptProps {
  readonly sessions: WorkHistory['sessions'];
  readonly unnamed: string;
  readonly onOpen: (id: string) => void;
}

function Kept({ sessions, unnamed, onOpen }: KeptProps) {
  const styles = useStyles();
  const conversations = useOrvoStore((state) => state.conversations);
  const gone = useOrvoStore((state) => state.goneSessionIds);
  const shown = Object.entries(sessions).filter(([id]) => !gone.has(id));
  if (shown.length === 0) return null;
  const titles = new Map(conversations.map(({ id, title }) => [id, title]));
  return (
    <ScrollView nestedScrollEnabled keyboardShouldPersistTaps="handled" style={styles.kept}>
      {shown.map(([id, { title, messages }]) => {
        const latest = messages.findLast(({ preview }) => preview)?.preview;
        return <KeptSession key={id} id={id} title={titles.get(id) || title || unnamed} latest={latest} onOpen={onOpen} />;
      })}
    </ScrollView>
  );
}

interface KeptSessionProps extends Pick<KeptProps, 'onOpen'> {
  readonly id: string;
  readonly title: string;
  readonly latest: string | undefined;
}

function KeptSession({ id, title, latest = '', onOpen }: KeptSessionProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      onPress={() => {
        onOpen(id);
      }}
      style={styles.session}
    >
      <Text variant="caption" tone="quiet" numberOfLines={2}>
        {[title, plainText(latest)].filter(Boolean).join(' · ')}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  block: { paddingHorizontal: spacing.lg },
  button: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  label: { flexShrink: 1 },
  message: { paddingLeft: 24, paddingBottom: spacing.sm },
  // Cut inside a line, so that one sees that it scrolls.
  kept: { maxHeight: 100, marginBottom: spacing.sm, paddingLeft: 24 },
  session: { minHeight: size.touchMin, justifyContent: 'center', paddingVertical: spacing.xs },
}));
