import { View } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';
import { ListRow, type ListRowProps } from './ListRow';
import { Pressable } from '../Pressable';

interface SwitchRowProps extends Pick<ListRowProps, 'icon' | 'title' | 'subtitle' | 'first'> {
  /** What a screen reader calls the switch. */
  readonly spoken: string;
  readonly on: boolean;
  readonly onTurn: (on: boolean) => void;
}

/** Something that is on or off. The whole row turns it. */
export function SwitchRow({ spoken, on, onTurn, ...row }: SwitchRowProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="switch"
      aria-label={spoken}
      aria-checked={on}
      onPress={() => {
        onTurn(!on);
      }}
    >
      <ListRow
        {...row}
        right={
          <View style={[styles.track, on && styles.on]}>
            <View style={[styles.knob, on && styles.knobOn]} />
          </View>
        }
      />
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  track: { width: 48, height: 28, padding: 2, borderRadius: radius.full, backgroundColor: colors.hairlineStrong },
  on: { backgroundColor: colors.accentDeep },
  knob: { width: 24, height: 24, borderRadius: radius.full, backgroundColor: '#FFFFFF' },
  knobOn: { alignSelf: 'flex-end' },
}));
