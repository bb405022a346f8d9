import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { useOpenModal } from '../shell/use-open-modal';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { ButtonPair } from '../ui/ButtonPair';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { deactivateTexts as texts } from './deactivate-texts';
import { SendCodeButton } from './SendCodeButton';
import { CODE_LENGTH } from './sign-in-rules';
import { useDeactivation } from './use-deactivation';

/** The way out for good. An enterprise decides that for its people. */
export function DeactivateSection() {
  const isOwn = useOrvoStore((state) => state.accountUser !== null && state.accountUser.enterprise === undefined);
  const [open, setOpen] = useState(false);
  useOpenModal('deactivate', open);
  const close = () => {
    setOpen(false);
  };
  if (!isOwn) return null;
  return (
    <>
      <Button
        kind="plain"
        label={texts.title}
        onPress={() => {
          setOpen(true);
        }}
      />
      <StatusModal visible={open} transparent onRequestClose={close}>
        {open && <DeactivateDialog onClose={close} />}
      </StatusModal>
    </>
  );
}

function DeactivateDialog({ onClose }: { readonly onClose: () => void }) {
  const styles = useStyles();
  const { phone, code, sending, sent, submitting, error, ...ask } = useDeactivation(onClose);
  return (
    <DialogCard label={texts.title} style={styles.card}>
      <ScrollView keyboardShouldPersistTaps="handled" style={styles.words} contentContainerStyle={styles.wordsContent}>
        <Text variant="title" role="heading">
          {texts.title}
        </Text>
        <Text tone="quiet">{texts.explanation}</Text>
        <View style={styles.phone}>
          <Text variant="line" tone="quiet">
            {texts.phone}
          </Text>
          <Text variant="label">{phone ?? texts.noPhone}</Text>
        </View>
        <TextField
          aria-label={texts.code}
          placeholder={texts.code}
          value={code}
          onChangeText={ask.setCode}
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={CODE_LENGTH}
          trailing={
            <SendCodeButton
              label={texts.sendCode}
              shown={sent ? texts.sendAgain : texts.sendCode}
              sending={sending}
              disabled={phone === null}
              onPress={() => void ask.sendCode()}
            />
          }
        />
        <View aria-live="polite" style={styles.said}>
          {sent && (
            <Text variant="caption" tone="ok">
              {texts.codeSent}
            </Text>
          )}
          {error !== null && (
            <Text variant="caption" tone="danger">
              {error}
            </Text>
          )}
        </View>
      </ScrollView>
      <ButtonPair
        other={{ label: texts.cancel, onPress: onClose }}
        main={{
          kind: 'danger',
          size: 'large',
          label: texts.confirm,
          busy: submitting,
          disabled: code.trim() === '',
          onPress: () => void ask.submit(),
        }}
      />
    </DialogCard>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  card: { gap: spacing.md },
  // With large text or the keyboard open they scroll, and the buttons stay.
  words: { flexGrow: 0 },
  wordsContent: { gap: spacing.md },
  phone: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', marginTop: spacing.xs },
  // Kept free, so that the buttons stay where they are when something is said.
  said: { minHeight: 17, gap: spacing.xxs },
}));
