import { useRef } from 'react';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { accountTexts as texts } from './texts';

/** Asks once, however often it is pressed. */
export function LogoutButton({ logoutAccount }: { readonly logoutAccount: () => Promise<unknown> }) {
  const styles = useStyles();
  const confirming = useRef(false);
  const ask = () => {
    if (confirming.current) return;
    confirming.current = true;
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
      message: texts.logoutQuestion,
      buttons: [
        { text: texts.stay, style: 'cancel', onPress: answered },
        { text: texts.leave, style: 'destructive', onPress: leave },
      ],
    });
  };
  return <Button kind="danger" label={texts.logout} onPress={ask} style={styles.faint} />;
}

// It can be undone by signing in again.
const useStyles = makeStyles(({ colors }) => ({ faint: { backgroundColor: `${colors.danger}12` } }));
