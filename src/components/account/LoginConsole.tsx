import { useEffect, useRef, useState } from 'react';
import { ScrollView, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { lazyPart } from '../shell/lazy-part';
import { usePageName } from '../shell/place/use-page-name';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Segments } from '../ui/Segments';
import { BrandHeader } from './BrandHeader';
import { SignInForm } from './SignInForm';
import { signInTexts } from './texts';
import { useSignIn } from './use-sign-in';

const PasswordResetPanel = lazyPart(() => import('./PasswordResetPanel'));
const QrLoginPanel = lazyPart(() => import('./qr/QrLoginPanel'));
/** They open at once, but the first page does not wait for them. */
const loadTheOthers = () => {
  for (const { load } of [PasswordResetPanel, QrLoginPanel]) load().catch(() => undefined);
};

/** With less room the button would lie under the edge. */
const ROOM_FOR_HEADER = 720;

/** Where a signed-out user enters the app. It starts empty each time it is shown. */
export function LoginConsole() {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const { height, fontScale } = useWindowDimensions();
  const accountBaseUrl = useOrvoStore((state) => state.runtimeConfig.accountBaseUrl);
  const error = useOrvoStore((state) => state.error);
  const signIn = useSignIn(accountBaseUrl, error);
  usePageName(signInTexts.submitSpoken);
  const [resetting, setResetting] = useState(false);
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const scroll = useRef<ScrollView>(null);
  const compact = keyboardOpen || height - insets.top - insets.bottom < ROOM_FOR_HEADER * fontScale;

  useEffect(loadTheOthers, []);
  useEffect(() => {
    if (!keyboardOpen) return undefined;
    const frame = requestAnimationFrame(() => scroll.current?.scrollToEnd({ animated: true }));
    return () => {
      cancelAnimationFrame(frame);
    };
  }, [keyboardOpen, keyboardBottom, signIn.mode]);

  if (resetting) {
    return (
      <PasswordResetPanel
        key={accountBaseUrl}
        baseUrl={accountBaseUrl}
        initialPhone={signIn.phone}
        onCancel={() => {
          setResetting(false);
          signIn.setAlert(null);
        }}
        onComplete={(phone) => {
          setResetting(false);
          signIn.completeReset(phone);
        }}
      />
    );
  }
  return (
    <View ref={host} onLayout={onLayout} style={styles.console}>
      <ScrollView
        ref={scroll}
        keyboardShouldPersistTaps="handled"
        style={{ marginBottom: keyboardBottom }}
        contentContainerStyle={[
          styles.content,
          { paddingTop: insets.top + (compact ? 8 : 0), paddingBottom: keyboardOpen ? 12 : insets.bottom + 24 },
        ]}
      >
        <BrandHeader compact={compact} />
        <View style={!compact && styles.tabs}>
          <Segments tabs choices={signInTexts.modes} chosen={signIn.mode} onChoose={signIn.switchMode} />
        </View>
        {signIn.mode === 'qr' ? (
          <QrLoginPanel onSwitchMode={signIn.switchMode} />
        ) : (
          <SignInForm
            signIn={signIn}
            onReset={() => {
              setResetting(true);
              signIn.setAlert(null);
            }}
          />
        )}
      </ScrollView>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  console: { flex: 1, alignSelf: 'stretch', backgroundColor: colors.bgBase },
  content: {
    flexGrow: 1,
    width: '100%',
    maxWidth: 440,
    alignSelf: 'center',
    paddingHorizontal: spacing.lg,
    gap: spacing.md,
  },
  tabs: { marginTop: spacing.xl },
}));
