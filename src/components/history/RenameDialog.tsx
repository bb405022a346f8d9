import { useState } from 'react';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { ButtonPair } from '../ui/ButtonPair';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { historyTexts as texts } from './texts';

interface RenameDialogProps {
  readonly title: string;
  readonly busy: boolean;
  readonly onSave: (title: string) => Promise<void>;
  readonly onClose: () => void;
}

const LONGEST = 60;

/** Asks for a session's new name, and stays with it until it is saved. */
export function RenameDialog({ title, busy, onSave, onClose }: RenameDialogProps) {
  const [text, setText] = useState(title);
  const save = () => void onSave(text);
  return (
    <StatusModal transparent onRequestClose={onClose}>
      <DialogCard forWriting label={texts.renameTitle}>
        <Text variant="title" role="heading">
          {texts.renameTitle}
        </Text>
        <TextField
          words
          aria-label={texts.renameField}
          placeholder={texts.renameField}
          value={text}
          onChangeText={setText}
          maxLength={LONGEST}
          autoFocus
          returnKeyType="done"
          submitBehavior="submit"
          onSubmitEditing={save}
        />
        <ButtonPair other={{ label: texts.cancel, onPress: onClose }} main={{ label: texts.save, busy, onPress: save }} />
      </DialogCard>
    </StatusModal>
  );
}
