import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { type AppFacts, mainPages } from '../../features/mini-apps/open/open-app';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { IconButton } from '../ui/IconButton';
import { Text } from '../ui/Text';
import { appTexts } from './texts';

interface AppBarProps {
  readonly name: string;
  /** Nothing more is known of an app that still opens. */
  readonly facts?: AppFacts;
  readonly onBack: () => void;
  readonly onReconnect?: () => void;
}

/** The name of the app, and where in it the user is. */
export function AppBar({ name, facts, onBack, onReconnect }: AppBarProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { pageId, about, access } = facts ?? {};
  const pages = about?.mobilePages ?? [];
  const tabs = mainPages(about ?? null);
  const isPrivate = access?.status === 'allowed' && access.visibility === 'private';
  const tab = facts?.tab ?? 0;
  const line = pages.find(({ id }) => id === pageId)?.title ?? tabs[tab]?.title ?? name;
  return (
    <View style={[styles.ground, { paddingTop: top }]}>
      <View style={styles.bar}>
        <IconButton icon="arrow-left" label={appTexts.back} onPress={onBack} />
        <View style={styles.names}>
          <View style={styles.name}>
            <Text variant="title" role="heading" numberOfLines={1} inBar style={styles.title}>
              {name}
            </Text>
            {isPrivate && (
              <Text variant="caption" aria-label={appTexts.private} inBar>
                🔒
              </Text>
            )}
          </View>
          {facts !== undefined && line !== name && (
            <Text variant="tiny" tone="faint" numberOfLines={1} inBar>
              {line}
            </Text>
          )}
        </View>
        {facts?.lacksRoad === true && onReconnect !== undefined ? (
          <Button kind="quiet" label={appTexts.reconnect} spoken={appTexts.reconnectSpoken} onPress={onReconnect} />
        ) : (
          tabs.length > 1 && (
            <View aria-hidden style={styles.dots}>
              {tabs.map(({ id }, place) => (
                <View key={id} style={[styles.dot, place === tab && styles.here]} />
              ))}
            </View>
          )
        )}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, noticeRoom }) => ({
  ground: { backgroundColor: colors.bgBase },
  bar: { minHeight: 48, marginTop: noticeRoom, paddingLeft: 5, flexDirection: 'row', alignItems: 'center' },
  names: { flex: 1, paddingTop: 2 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  title: { flexShrink: 1, lineHeight: 22 },
  dots: { flexDirection: 'row', alignItems: 'center', gap: 6, paddingHorizontal: spacing.lg },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: colors.text3 },
  here: { width: 16, backgroundColor: colors.accent },
}));
