import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';

interface DrawerTabsProps<Name extends string> {
  readonly label?: string;
  readonly tabs: Readonly<Record<Name, string>>;
  readonly selected: Name;
  /** "line" for what only sorts the things below. */
  readonly kind: 'box' | 'line';
  readonly onSelect: (name: Name) => void;
}

export function DrawerTabs<Name extends string>({ label, tabs, selected, kind, onSelect }: DrawerTabsProps<Name>) {
  const styles = useStyles();
  const [bar, tab, chosen] =
    kind === 'box' ? [styles.box, styles.boxTab, styles.boxChosen] : [styles.line, styles.lineTab, styles.lineChosen];
  return (
    <View role="tablist" aria-label={label} style={bar}>
      {(Object.keys(tabs) as Name[]).map((name) => (
        <Pressable
          key={name}
          role="tab"
          aria-label={tabs[name]}
          aria-selected={name === selected}
          onPress={() => {
            onSelect(name);
          }}
          style={[tab, name === selected && chosen]}
        >
          <Text variant="label" tone={name === selected ? 'plain' : 'quiet'}>
            {tabs[name]}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  box: {
    flexDirection: 'row',
    marginHorizontal: spacing.md,
    padding: spacing.xxs,
    borderRadius: radius.lg,
    backgroundColor: colors.inputFill,
  },
  boxTab: { flex: 1, minHeight: size.touchMin, alignItems: 'center', justifyContent: 'center', borderRadius: radius.md },
  boxChosen: { backgroundColor: colors.accentSoft },
  line: {
    flexDirection: 'row',
    gap: spacing.xl,
    paddingHorizontal: spacing.lg,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  lineTab: { minHeight: size.touchMin, justifyContent: 'center', borderBottomWidth: 2, borderBottomColor: 'transparent' },
  lineChosen: { borderBottomColor: colors.accent },
}));
