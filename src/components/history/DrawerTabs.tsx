import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';

interface DrawerTabsProps<Name extends string> {
  readonly tabs: Readonly<Record<Name, string>>;
  readonly selected: Name;
  readonly onSelect: (name: Name) => void;
}

/** Ways to sort the things below. */
export function DrawerTabs<Name extends string>({ tabs, selected, onSelect }: DrawerTabsProps<Name>) {
  const styles = useStyles();
  return (
    <View role="tablist" style={styles.bar}>
      {(Object.keys(tabs) as Name[]).map((name) => (
        <Pressable
          key={name}
          role="tab"
          aria-label={tabs[name]}
          aria-selected={name === selected}
          onPress={() => {
            onSelect(name);
          }}
          style={[styles.tab, name === selected && styles.selected]}
        >
          <Text variant="label" tone={name === selected ? 'plain' : 'quiet'}>
            {tabs[name]}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  bar: {
    flexDirection: 'row',
    gap: spacing.xl,
    paddingHorizontal: spacing.lg,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  tab: { minHeight: size.touchMin, justifyContent: 'center', borderBottomWidth: 2, borderBottomColor: 'transparent' },
  selected: { borderBottomColor: colors.accent },
}));
