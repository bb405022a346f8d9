import { useState } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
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
  const styles = useStyles();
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
        <View style={styles.buttons}>
          <Button kind="plain" label={texts.cancel} onPress={onClose} style={styles.button} />
          <Button label={texts.save} busy={busy} onPress={save} style={styles.button} />
        </View>
      </DialogCard>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  // With large letters one goes below the other.
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  button: { flexGrow: 1, flexBasis: 110 },
}));
