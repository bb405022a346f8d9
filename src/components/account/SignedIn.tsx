import type { ReactNode } from 'react';
import { View } from 'react-native';
import { defaultCapabilities } from '../../features/control-plane/runtime/capabilities';
import { useOrvoStore } from '../../features/control-plane/runtime/store';
import { makeStyles } from '../../theme/make-styles';
import { ScreenState } from '../ui/ScreenState';
import type { AccountForms } from './account-forms';
import { BrandMark } from './BrandMark';
import { LoginConsole } from './LoginConsole';
import { openingTexts as texts } from './texts';

const client = () => defaultCapabilities().accountClient;

const forms: AccountForms = {
  sendLoginCode: (...request) => client().sendLoginCode(...request),
  sendResetPasswordCode: (...request) => client().sendResetPasswordCode(...request),
  resetPassword: (...request) => client().resetPassword(...request),
};

const readAgain = () => void useOrvoStore.getState().hydrate(true);

/**
 * Shows its page to signed-in users and the way in to others. Until it is known who is there the app's sign stands, or why that
 * cannot be found out.
 */
export function SignedIn({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const hydrated = useOrvoStore((state) => state.hydrated);
  const failed = useOrvoStore((state) => state.hydrationError !== null);
  const signedIn = useOrvoStore((state) => state.accountUser !== null);
  // A start that failed for want of the chosen computer already knows its user, who needs the way on all the same.
  if (signedIn && (hydrated || !failed)) return children;
  if (hydrated) return <LoginConsole store={useOrvoStore} forms={forms} />;
  return (
    <View style={styles.waiting}>
      {failed ? (
        <ScreenState
          kind="error"
          title={texts.failed}
          details={texts.details}
          action={{ label: texts.readAgain, spoken: texts.readAgainSpoken, onPress: readAgain }}
        />
      ) : (
        <BrandMark size={72} />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  waiting: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.bgBase },
}));
