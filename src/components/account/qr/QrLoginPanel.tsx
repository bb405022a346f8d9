import { useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { DarkTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { useCore } from '../../shell/app-core';
import { Text } from '../../ui/Text';
import type { SignInMode } from '../sign-in-rules';
import { createQrLogin } from './qr-login';
import { QrConfirmCard } from './QrConfirmCard';
import { QrMessage } from './QrMessage';
import { QrWayOn } from './QrWayOn';
import { ScanView } from './ScanView';
import { qrLoginTexts as texts } from './texts';
import { useCameraAccess } from './use-camera-access';

/** Signing in by the code that the computer shows. */
export default function QrLoginPanel({ onSwitchMode }: { readonly onSwitchMode: (mode: SignInMode) => void }) {
  const styles = useStyles();
  const { store, changeAccount } = useCore();
  const [login] = useState(() => createQrLogin({ change: changeAccount, read: store.getState }));
  const { phase, ticket, alert, confirming } = useStore(login.state);
  const { access, ask } = useCameraAccess();
  const denied = access !== null && !access.granted && !access.mayAsk;
  return (
    <View style={styles.panel}>
      <DarkTheme>
        <View aria-label={texts.box} style={styles.box}>
          {denied ? (
            <QrWayOn
              icon="camera-off"
              spoken={texts.deniedSpoken}
              title={texts.denied}
              details={texts.deniedDetails}
              action={{
                label: texts.toPassword,
                onPress: () => {
                  onSwitchMode('password');
                },
              }}
              other={{ label: texts.tryAgain, onPress: ask }}
            />
          ) : phase === 'confirm' && ticket !== null ? (
            <QrConfirmCard
              pcName={ticket.pcName}
              scannedAt={ticket.scannedAt}
              confirming={confirming}
              onConfirm={() => void login.handleConfirm()}
              onCancel={login.scanAgain}
            />
          ) : (
            <>
              <ScanView
                running={phase === 'scanning'}
                camera={access?.granted === true}
                onCode={(text) => void login.handleScanned(text)}
              />
              {phase === 'expired' && (
                <QrWayOn
                  icon="alert-triangle"
                  spoken={texts.expired}
                  title={texts.expired}
                  details={texts.expiredDetails}
                  action={{ icon: 'refresh', label: texts.scanAgain, onPress: login.scanAgain }}
                />
              )}
            </>
          )}
          <QrMessage alert={alert} />
        </View>
      </DarkTheme>
      <View style={styles.guide}>
        <Text>{texts.guide}</Text>
        <Text variant="caption" tone="faint">
          {texts.place}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  panel: { gap: spacing.xl, marginTop: spacing.sm },
  box: {
    height: 352,
    overflow: 'hidden',
    borderRadius: radius.xl,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: '#0B0B11',
  },
  guide: { alignItems: 'center', gap: spacing.xs },
}));
