import { useState } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { useIsRoomy } from '../ui/use-is-roomy';
import { mobileFriendText as f } from './words';

interface RemarkDialogProps {
  readonly remark: string;
  readonly isSaving: boolean;
  readonly onSave: (remark: string) => void;
  readonly onClose: () => void;
}

/** The user's own name for a friend; an empty one takes it back. */
export function RemarkDialog({ remark, isSaving, onSave, onClose }: RemarkDialogProps) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  const [text, setText] = useState(remark);
  const save = () => {
    onSave(text);
  };
  return (
    <StatusModal transparent onRequestClose={onClose}>
      <DialogCard forWriting label={f('remark')} beside={{ onPress: onClose }}>
        <Text variant="title" role="heading">
          {f('remark')}
        </Text>
        <TextField
          words
          aria-label={f('remark')}
          value={text}
          onChangeText={setText}
          maxLength={50}
          autoFocus
          returnKeyType="done"
          submitBehavior="submit"
          onSubmitEditing={save}
        />
        <View style={[styles.buttons, isRoomy && styles.pair]}>
          <Button kind="secondary" size="large" label={f('cancel')} onPress={onClose} style={[styles.button, isRoomy && styles.half]} />
          <Button label={f('save')} busy={isSaving} onPress={save} style={[styles.button, isRoomy && styles.half]} />
        </View>
      </DialogCard>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  buttons: { gap: spacing.sm },
  pair: { flexDirection: 'row' },
  half: { flex: 1 },
  button: { minHeight: size.inputPill, borderRadius: size.inputPill / 2 },
}));
