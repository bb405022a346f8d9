import { useRef } from 'react';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { useCore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { accountTexts as texts } from './texts';

/** Asks once, however often it is pressed. */
export function LogoutButton() {
  const styles = useStyles();
  const { store, drafts } = useCore();
  const confirming = useRef(false);
  const ask = async () => {
    if (confirming.current) return;
    confirming.current = true;
    const { accountUser, logoutAccount } = store.getState();
    const hasUnsent = await drafts.hasUnsent(accountUser?.id ?? '').catch(() => false);
    const answered = () => {
      confirming.current = false;
    };
    const leave = () => {
      answered();
      // A logout that fails leaves the account signed in and the button at hand.
      logoutAccount().catch(() => undefined);
    };
    showDialog({
      title: texts.logout,
      message: hasUnsent ? `${texts.logoutQuestion}\n${texts.unsentStays}` : texts.logoutQuestion,
      buttons: [
        { text: texts.stay, style: 'cancel', onPress: answered },
        { text: texts.leave, style: 'destructive', onPress: leave },
      ],
    });
  };
  return <Button kind="danger" label={texts.logout} onPress={() => void ask()} style={styles.faint} />;
}

// It can be undone by signing in again.
const useStyles = makeStyles(({ colors }) => ({ faint: { backgroundColor: `${colors.danger}12` } }));
