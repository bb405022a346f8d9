import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { View } from 'react-native';
import { inviteToken } from '../../../shared/friends/invite-token';
import { failureDialog } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { inviteTexts as texts } from '../friends/texts';
import { claimText, friendsErrorMessage } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { useCore, useOrvoStore } from '../shell/app-core';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { askAboutInvite } from './ask-about-invite';

const goHome = () => {
  router.dismissTo('/');
};

/** Where an invitation's link leads. It acts once. */
export function InviteClaimScreen() {
  const styles = useStyles();
  const { ticket } = useLocalSearchParams();
  const { store } = useCore();
  const hydrated = useOrvoStore((state) => state.hydrated);
  const { busy, press } = usePress<'claim'>();
  const [failure, setFailure] = useState<string | null>(null);

  const act = useEffectEvent(async () => {
    const token = inviteToken(ticket);
    const { accountUser, accountAccessToken, claimInvite, keepInvite } = store.getState();
    if (token === undefined) {
      showDialog(texts.invalid);
      goHome();
      return;
    }
    if (accountUser === null || !accountAccessToken) {
      const isKept = await keepInvite(token).then(
        () => true,
        () => false,
      );
      showDialog(isKept ? texts.signIn : texts.notKept);
      goHome();
      return;
    }
    if (!(await askAboutInvite())) {
      goHome();
      return;
    }
    await press('claim', () => claimInvite(token), {
      done(status) {
        showDialog({ title: claimText(status), dismissable: true });
        router.replace('/messages');
      },
      failed(error) {
        setFailure(failureDialog(error, texts.failed, '').title);
        showDialog({
          ...failureDialog(error, texts.notAdded, friendsErrorMessage(error)),
          buttons: [{ text: texts.understood, style: 'cancel', onPress: goHome }],
        });
      },
    });
  });
  useEffect(() => {
    if (hydrated) void act();
  }, [hydrated]);

  return (
    <View style={styles.page}>
      {busy !== null && <Spinner size="large" />}
      {(busy !== null || failure !== null) && <Text tone="quiet">{failure ?? texts.working}</Text>}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  // Above the middle, where a dialog does not cover the words.
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.lg, paddingBottom: 244, backgroundColor: colors.bgBase },
}));
