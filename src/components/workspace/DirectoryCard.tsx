import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { CodeText } from '../ui/CodeText';
import { Icon } from '../ui/Icon';
import { PathText } from '../ui/PathText';
import { RowGroup } from '../ui/rows/RowGroup';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { PlaceRow } from './PlaceRow';
import { workspaceTexts as texts } from './texts';
import type { BrowserState } from './workspace-browser';

interface DirectoryCardProps {
  readonly state: BrowserState;
  /** Where the search begins. It may be gone: then one can go on from above it. */
  readonly start: string;
  readonly onOpen: (path: string) => void;
}

/** One directory of the computer, and the ways out of it. While another one is read its rows stay, and rest. */
export function DirectoryCard({ state: { listing, loading, switching }, start, onOpen }: DirectoryCardProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const rests = loading || switching;
  if (listing === null && loading)
    return (
      <View style={styles.waiting}>
        <Spinner />
        <Text tone="quiet">{texts.reading}</Text>
      </View>
    );
  const { path, parent, dirs } = listing ?? { path: start, parent: parentOf(start), dirs: null };
  return (
    <RowGroup>
      <View style={styles.head}>
        <Icon name="folder" size={18} color={colors.accentBright} />
        <PathText variant="label" path={path} style={styles.name} />
      </View>
      {parent !== null && parent !== path && (
        <PlaceRow
          icon="chevron-up"
          spoken={texts.toParent}
          disabled={rests}
          onPress={() => {
            onOpen(parent);
          }}
        >
          <Text style={styles.name}>{texts.parent}</Text>
        </PlaceRow>
      )}
      {dirs?.map((directory) => (
        <PlaceRow
          key={directory.path}
          icon="folder"
          trailing="chevron-right"
          spoken={texts.enter(directory.name)}
          disabled={rests}
          onPress={() => {
            onOpen(directory.path);
          }}
        >
          <CodeText numberOfLines={1} style={styles.name}>
            {directory.name}
          </CodeText>
        </PlaceRow>
      ))}
      {dirs?.length === 0 && (
        <Text tone="quiet" style={styles.nothing}>
          {texts.noDirectories}
        </Text>
      )}
    </RowGroup>
  );
}

/** Only a root keeps its separator. */
const parentOf = (path: string) => path.replace(/[^/\\]+$/, '').replace(/([^/\\:])[/\\]+$/, '$1');

const useStyles = makeStyles(({ colors, spacing }) => ({
  head: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    backgroundColor: colors.inputFill,
  },
  name: { flex: 1, minWidth: 0 },
  nothing: { padding: spacing.lg, borderTopWidth: 1, borderTopColor: colors.hairline, textAlign: 'center' },
  waiting: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: spacing.sm, minHeight: 52 },
}));
