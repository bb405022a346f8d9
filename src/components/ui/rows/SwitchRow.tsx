import { Pressable } from '../Pressable';
import { Switch } from '../Switch';
import { ListRow, type ListRowProps } from './ListRow';

interface SwitchRowProps extends Pick<ListRowProps, 'icon' | 'title' | 'subtitle' | 'first'> {
  /** What a screen reader calls the switch. */
  readonly spoken: string;
  readonly on: boolean;
  readonly onTurn: (on: boolean) => void;
}

/** Something that is on or off. The whole row turns it. */
export function SwitchRow({ spoken, on, onTurn, ...row }: SwitchRowProps) {
  return (
    <Pressable
      role="switch"
      aria-label={spoken}
      aria-checked={on}
      onPress={() => {
        onTurn(!on);
      }}
    >
      <ListRow {...row} right={<Switch on={on} />} />
    </Pressable>
  );
}
