import { type ReactNode, useEffect } from 'react';
import { View } from 'react-native';
import { screenReader } from '../../platform/screen-reader';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { ScreenState } from '../ui/ScreenState';
import { Text } from '../ui/Text';
import { BrandMark } from './BrandMark';
import { LoginConsole } from './LoginConsole';
import { openingTexts as texts } from './texts';

/**
 * Shows its page to signed-in users, and the sign-in page to others. Until the phone knows who is there it shows the logo, or why that
 * cannot be found out.
 */
export function SignedIn({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const hydrated = useOrvoStore((state) => state.hydrated);
  const failed = useOrvoStore((state) => state.hydrationError !== null);
  const signedIn = useOrvoStore((state) => state.accountUser !== null);
  const hydrate = useOrvoStore((state) => state.hydrate);
  // A start that failed for want of the chosen computer already knows its user, who needs the way on all the same.
  if (signedIn && (hydrated || !failed)) return children;
  if (hydrated) return <LoginConsole />;
  return (
    <View style={styles.waiting}>
      {failed ? (
        <ScreenState
          kind="error"
          title={texts.failed}
          details={texts.details}
          action={{ label: texts.readAgain, spoken: texts.readAgainSpoken, onPress: () => void hydrate(true) }}
        />
      ) : (
        <Opening />
      )}
    </View>
  );
}

/** The logo has stood there for a second by now. */
function Opening() {
  const styles = useStyles();
  useEffect(() => {
    screenReader.say(texts.opening);
  }, []);
  return (
    <>
      <BrandMark size={72} />
      <Text tone="quiet" style={styles.opening}>
        {texts.opening}
      </Text>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  waiting: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.bgBase },
  // The logo keeps its place.
  opening: { position: 'absolute', top: '50%', marginTop: 56 },
}));
