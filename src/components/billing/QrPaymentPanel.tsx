import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { lazyPart } from '../shell/lazy-part';
import { Button } from '../ui/Button';
import { ScreenState } from '../ui/ScreenState';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { hasRenderablePaymentQRCode, type Channel, type PaymentOrder } from './payment-order';
import { payTexts as texts } from './texts';
import { usePayHelpers } from './use-pay-helpers';

const QrCode = lazyPart(async () => ({ default: (await import('../ui/images/camera-codes')).QrCode }));
const CODE_SIZE = 208;

interface QrPaymentPanelProps {
  readonly order: PaymentOrder;
  readonly channel: Channel;
  /** The order is still being asked for. */
  readonly waiting: boolean;
  readonly onCancel: () => void;
  readonly onBack: () => void;
}

/** The code to pay, for another phone's camera or for an app on this one. */
export function QrPaymentPanel({ order, channel, waiting, onCancel, onBack }: QrPaymentPanelProps) {
  const styles = useStyles();
  const app = texts.apps[channel];
  const { saving, save, opening, openApp } = usePayHelpers(order, app);
  if (!hasRenderablePaymentQRCode(order)) {
    return (
      <View role="alert" style={styles.notSetUp}>
        <ScreenState
          kind="empty"
          icon="credit-card"
          title={texts.notSetUp}
          details={texts.notSetUpDetails}
          action={{ label: texts.toProfile, onPress: onBack }}
        />
      </View>
    );
  }
  return (
    <>
      <View style={styles.centre}>
        <Text tone="quiet">{texts.scan(app)}</Text>
        <Text variant="hero" style={styles.amount}>
          {order.amount}
        </Text>
        <View role="img" aria-label={texts.code} style={styles.code}>
          <QrCode value={order.qrCodeUrl} size={CODE_SIZE} />
        </View>
        <Text variant="caption" tone="quiet" style={styles.note}>
          {texts.guide(app, texts.albums[channel])}
        </Text>
      </View>
      <View style={styles.buttons}>
        {channel === 'alipay' && <Button icon="external-link" label={texts.openAlipay} busy={opening} onPress={openApp} />}
        <Button kind={channel === 'alipay' ? 'secondary' : 'primary'} icon="download" label={texts.save} busy={saving} onPress={save} />
      </View>
      <View style={styles.centre}>
        <View role="progressbar" aria-label={texts.waitingSpoken} style={styles.waiting}>
          {waiting && <Spinner size={14} />}
          <Text variant="label">{texts.waiting}</Text>
        </View>
        <Text variant="caption" tone="faint" style={styles.note}>
          {texts.waitingNote}
        </Text>
        <Button kind="plain" role="link" label={texts.cancel} onPress={onCancel} />
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  notSetUp: { flex: 1, minHeight: 360 },
  centre: { alignItems: 'center', gap: spacing.xs },
  amount: { fontVariant: ['tabular-nums'] },
  code: {
    width: CODE_SIZE + 26,
    height: CODE_SIZE + 26,
    marginVertical: spacing.sm,
    padding: 12,
    borderRadius: radius.xl,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: '#FFFFFF',
  },
  note: { textAlign: 'center', maxWidth: 300 },
  buttons: { gap: spacing.sm },
  waiting: { minHeight: 20, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
}));
