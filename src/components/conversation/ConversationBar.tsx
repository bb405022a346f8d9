import { createContext, useContext } from 'react';
import { Keyboard, View } from 'react-native';
import type { VersionControlEntry } from '../../features/control-plane/core/state';
import { makeStyles } from '../../theme/make-styles';
import { usePageName } from '../shell/place/use-page-name';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { conversationTexts as texts } from './texts';

/** Opens the way to other sessions. It stays open while a first message becomes a session, and with it another bar. */
export const OpenHistory = createContext<() => void>(() => undefined);

interface ConversationBarProps {
  readonly title: string;
  readonly vcs?: readonly VersionControlEntry[] | undefined;
  readonly onBack: () => void;
  readonly sync?: { readonly label: string; readonly busy: boolean; readonly onPress: () => void };
}

const branchOf = ({ type, branch }: VersionControlEntry) => (type === 'git' ? branch : type === 'p4' ? `p4:${branch}` : 'svn');

/** Where one is, the way back, and the way to other sessions. The line under the title keeps its place while it is empty, so that the title never moves. */
export function ConversationBar({ title, vcs = [], onBack, sync }: ConversationBarProps) {
  const styles = useStyles();
  const openHistory = useContext(OpenHistory);
  usePageName(title);
  return (
    <View style={styles.bar}>
      <IconButton icon="arrow-left" label={texts.back} onPress={onBack} />
      <View style={styles.title}>
        <Text variant="title" role="heading" numberOfLines={1} inBar>
          {title}
        </Text>
        {(vcs.length > 0 ? vcs.map((entry) => `⎇ ${entry.repoName} · ${branchOf(entry)}`) : ['\u00a0']).map((line) => (
          <Text key={line} variant="tiny" tone="faint" numberOfLines={1} inBar>
            {line}
          </Text>
        ))}
      </View>
      {sync !== undefined && (
        <Pressable role="button" disabled={sync.busy} onPress={sync.onPress} style={[styles.sync, sync.busy && styles.resting]}>
          <Text variant="label" tone="quiet" inBar>
            {sync.label}
          </Text>
        </Pressable>
      )}
      <IconButton
        icon="sidebar"
        label={texts.openDrawer}
        onPress={() => {
          Keyboard.dismiss();
          openHistory();
        }}
      />
    </View>
  );
}

const useStyles = makeStyles(({ size }) => ({
  bar: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', paddingHorizontal: 1 },
  // Clear of the notice above.
  title: { flex: 1, minWidth: 0, paddingTop: 5 },
  sync: { minWidth: size.touchMin, minHeight: size.touchMin, paddingHorizontal: 10, alignItems: 'center', justifyContent: 'center' },
  resting: { opacity: 0.6 },
}));
