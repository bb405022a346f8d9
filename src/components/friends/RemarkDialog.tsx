import { useState } from 'react';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { ButtonPair } from '../ui/ButtonPair';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { mobileFriendText as f } from './words';

interface RemarkDialogProps {
  readonly remark: string;
  readonly isSaving: boolean;
  readonly onSave: (remark: string) => void;
  readonly onClose: () => void;
}

/** The user's own name for a friend; an empty one takes it back. */
export function RemarkDialog({ remark, isSaving, onSave, onClose }: RemarkDialogProps) {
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
        <ButtonPair other={{ label: f('cancel'), onPress: onClose }} main={{ label: f('save'), busy: isSaving, onPress: save }} />
      </DialogCard>
    </StatusModal>
  );
}
