import { useSyncExternalStore } from 'react';
import { Modal, ScrollView, View } from 'react-native';
import { useBackButton } from '../../platform/back-button';
import { dialogs as appDialogs } from '../../platform/dialog';
import type { Dialogs } from '../../platform/dialog/create-dialogs';
import type { DialogButton, DialogRequest } from '../../platform/dialog/port';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { CodeText } from '../ui/CodeText';
import { Text } from '../ui/Text';
import { DialogCard } from './DialogCard';
import { InFront } from './InFront';
import { TapGuard } from './TapGuard';
import { statusTexts } from './texts';

const defaultButtons: readonly DialogButton[] = [{ text: statusTexts.understood }];

/** Where one answer is the way on, the others are quiet; otherwise all are alike. */
const kinds = {
  leading: { primary: 'primary', default: 'quiet', cancel: 'plain', destructive: 'danger' },
  equal: { primary: 'primary', default: 'secondary', cancel: 'secondary', destructive: 'danger' },
} as const;

/** It only tells something: whoever goes back has read it. */
const isWord = ({ buttons = defaultButtons }: DialogRequest) => buttons.length === 1 && buttons[0]?.onPress === undefined;

/** Shows the waiting dialogs, one after another, above everything else. The root layout mounts it once. */
export function DialogHost({ dialogs = appDialogs }: { readonly dialogs?: Dialogs }) {
  const styles = useStyles();
  const request = useSyncExternalStore(dialogs.subscribe, dialogs.current, dialogs.current);
  const dismiss = () => {
    if (request?.dismissable === true) dialogs.answer(request);
  };
  const back = () => {
    const answer = request?.buttons?.find(({ style }) => style === 'cancel');
    if (request !== null && (answer !== undefined || isWord(request))) dialogs.answer(request, answer);
    else dismiss();
  };
  useBackButton(request === null ? undefined : back);
  if (request === null) return null;
  const { id, title, message, subject, buttons = defaultButtons } = request;
  const isLed = buttons.some(({ style }) => style === 'primary');
  const isPair = buttons.length === 2 && !isLed;
  return (
    <Modal key={id} transparent onRequestClose={back}>
      <InFront />
      <DialogCard role="alertdialog" label={title} beside={{ onPress: dismiss }}>
        <ScrollView style={styles.words} contentContainerStyle={styles.wordsContent}>
          <Text variant="title" role="heading">
            {title}
          </Text>
          {message !== undefined && <Text tone="quiet">{message}</Text>}
          {subject !== undefined && (
            <View style={styles.subject}>
              <CodeText variant="reading" style={styles.even}>
                {subject}
              </CodeText>
            </View>
          )}
        </ScrollView>
        <View style={[styles.buttons, isPair && styles.pair]}>
          {buttons.map((button, place) => (
            <Button
              key={place}
              size="large"
              kind={kinds[isLed ? 'leading' : 'equal'][button.style ?? 'default']}
              label={button.text}
              onPress={() => {
                dialogs.answer(request, button);
              }}
              style={isPair && styles.half}
            />
          ))}
        </View>
      </DialogCard>
      <TapGuard />
    </Modal>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, monoFont }) => ({
  words: { flexGrow: 0, flexShrink: 1 },
  wordsContent: { gap: spacing.sm },
  subject: { marginTop: spacing.xs, padding: spacing.md, borderRadius: radius.md, backgroundColor: colors.inputFill },
  even: { fontFamily: monoFont },
  buttons: { gap: spacing.sm },
  pair: { flexDirection: 'row', flexWrap: 'wrap' },
  half: { flexGrow: 1, flexBasis: 110 },
}));
