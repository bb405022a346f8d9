import type { FriendText } from '../../features/friends/model/friend-texts';
import { FriendButton } from '../ui/FriendButton';
import { mobileFriendText } from './words';

interface FriendChoiceProps<Name extends FriendText> {
  readonly names: readonly Name[];
  readonly chosen: Name;
  readonly disabled?: boolean;
  readonly onChoose: (name: Name) => void;
}

/** Which of a few things is shown or looked for: a button each, among others in a line. */
export function FriendChoice<Name extends FriendText>({ names, chosen, disabled = false, onChoose }: FriendChoiceProps<Name>) {
  return names.map((name) => (
    <FriendButton
      key={name}
      title={mobileFriendText(name)}
      selected={name === chosen}
      disabled={disabled}
      onPress={() => {
        onChoose(name);
      }}
    />
  ));
}
