import { useRef } from 'react';
import { ScrollView, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useApp } from '../shell/app-core';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { TopBar } from '../ui/TopBar';
import { dotColors, hubTexts as texts } from './texts';
import { mobileFriendText } from './words';

interface HubHeadProps<Name extends string> {
  readonly tabs: readonly { readonly name: Name; readonly label: string }[];
  readonly chosen: Name;
  readonly onChoose: (name: Name) => void;
  readonly onBack: () => void;
}

/** Where one is, whether the computer takes part, and the six rooms. */
export function HubHead<Name extends string>({ tabs, chosen, onChoose, onBack }: HubHeadProps<Name>) {
  const styles = useStyles();
  const scroll = useRef<ScrollView>(null);
  return (
    <View style={styles.head}>
      <View style={styles.bar}>
        <TopBar title={mobileFriendText('title')} back={{ label: texts.back, onPress: onBack }} end={<BridgePill />} />
      </View>
      <ScrollView ref={scroll} horizontal showsHorizontalScrollIndicator={false} style={styles.scroll} contentContainerStyle={styles.tabs}>
        {tabs.map(({ name, label }) => (
          <Pressable
            key={name}
            role="tab"
            aria-label={label}
            aria-selected={name === chosen}
            onLayout={({ nativeEvent: { layout } }) => {
              if (name === chosen) scroll.current?.scrollTo({ x: layout.x - 16, animated: false });
            }}
            onPress={() => {
              onChoose(name);
            }}
            style={[styles.tab, name === chosen && styles.chosen]}
          >
            <Text variant="label" tone={name === chosen ? 'plain' : 'quiet'} inBar numberOfLines={1}>
              {label}
            </Text>
          </Pressable>
        ))}
      </ScrollView>
    </View>
  );
}

function BridgePill() {
  const styles = useStyles();
  const isBridged = useApp((state) => state.connectionState === 'connected' && Boolean(state.accessToken));
  return (
    <View style={styles.pill}>
      <View style={[styles.dot, isBridged && styles.on]} />
      <Text variant="caption" tone="quiet" inBar>
        {isBridged ? texts.bridged : texts.account}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  head: { borderBottomWidth: 1, borderBottomColor: colors.hairline },
  bar: { paddingHorizontal: spacing.lg },
  scroll: { flexGrow: 0, marginBottom: -1 },
  tabs: { flexGrow: 1, justifyContent: 'space-between', gap: spacing.lg, paddingHorizontal: spacing.lg },
  tab: { minHeight: size.touchMin, justifyContent: 'center', borderBottomWidth: 2, borderBottomColor: 'transparent' },
  chosen: { borderBottomColor: colors.accent },
  pill: {
    minHeight: 24,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    borderRadius: 12,
    backgroundColor: colors.inputFill,
  },
  dot: { width: size.statusDot, height: size.statusDot, borderRadius: size.statusDot, backgroundColor: dotColors.away },
  on: { backgroundColor: dotColors.on },
}));
