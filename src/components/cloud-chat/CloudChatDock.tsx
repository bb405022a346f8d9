import { View } from 'react-native';
import { useStore } from 'zustand';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import type { CloudChatVisit } from './cloud-chat-visit';

/** Where one writes, and what becomes of it. */
export function CloudChatDock({ visit }: { readonly visit: CloudChatVisit }) {
  const styles = useStyles();
  const { record, text, busy, failed } = useStore(visit.store);
  const texts = deviceCopy().cloudChat;
  const isPending = record?.pending !== undefined;
  return (
    <View style={styles.dock}>
      {busy && (
        <Text tone="quiet" aria-live="polite">
          {texts.waiting}
        </Text>
      )}
      {failed && (
        <Text tone="danger" role="alert">
          {texts.error}
        </Text>
      )}
      {record !== null && (
        <>
          <TextField
            words
            multiline
            aria-label={texts.prompt}
            placeholder={texts.prompt}
            value={text}
            editable={!busy && !isPending}
            onChangeText={visit.write}
          />
          <View style={styles.buttons}>
            <Button
              label={isPending ? texts.resume : texts.send}
              disabled={busy || (!isPending && text.trim() === '')}
              onPress={() => void visit.send()}
              style={styles.main}
            />
            <Button kind="secondary" label={texts.refresh} disabled={busy} onPress={() => void visit.refresh()} style={styles.other} />
            {isPending && <Button kind="secondary" label={texts.cancel} onPress={() => void visit.cancel()} style={styles.other} />}
          </View>
        </>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  dock: { gap: spacing.sm, paddingVertical: spacing.sm },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  main: { flexGrow: 1 },
  other: { minHeight: size.inputPill, borderRadius: size.inputPill / 2 },
}));
