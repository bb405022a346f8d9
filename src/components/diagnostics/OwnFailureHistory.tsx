import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isComputerDevice } from '../../features/control-plane/account/model/computer';
import { deviceConnectionLocale } from '../../features/control-plane/core/copy/copy';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { locale } from '../../platform/locale';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore, useAppViewPool } from '../shell/app-core';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { MOST_PAGE_WIDTH } from '../ui/use-page-width';
import type { FailureSummary } from './failure-summary';
import { FailureTrend } from './FailureTrend';
import { historyTexts, type HistoryTexts } from './texts';
import { useFailureSummary } from './use-failure-summary';

/** How often the user's own connections failed lately. It lies above all pages. */
export default function OwnFailureHistory() {
  const styles = useStyles();
  const { noticeRoom } = useTheme();
  const { top, bottom } = useSafeAreaInsets();
  const texts = historyTexts[deviceConnectionLocale()];
  const close = useAppViewPool((pool) => pool.close);
  const userId = useOrvoStore((state) => state.accountUser?.id);
  const token = useOrvoStore((state) => state.accountAccessToken) ?? '';
  const { environment, accountBaseUrl } = useOrvoStore((state) => state.runtimeConfig);
  return (
    <StatusModal animationType="none" onRequestClose={close}>
      <ScrollView
        style={styles.ground}
        contentContainerStyle={[styles.page, { paddingTop: top + noticeRoom, paddingBottom: bottom + 24 }]}
        showsVerticalScrollIndicator={false}
      >
        <Button kind="quiet" label={texts.back} onPress={close} style={styles.back} />
        <Text variant="title" role="heading">
          {texts.title}
        </Text>
        {userId === undefined || token === '' ? (
          <Text tone="quiet">{texts.signedOut}</Text>
        ) : (
          // An old token is refused, and renewed at the same moment: then it is asked again.
          <Body key={JSON.stringify([userId, environment, accountBaseUrl, token])} baseUrl={accountBaseUrl} token={token} texts={texts} />
        )}
      </ScrollView>
    </StatusModal>
  );
}

interface BodyProps {
  readonly baseUrl: string;
  readonly token: string;
  readonly texts: HistoryTexts;
}

function Body({ baseUrl, token, texts }: BodyProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const { reading, refresh } = useFailureSummary(baseUrl, token);
  const offline = useOrvoStore(isComputerOffline);
  return (
    <>
      <View aria-live="polite" style={styles.statistics}>
        {typeof reading === 'object' ? (
          <Statistics summary={reading} texts={texts} />
        ) : (
          <View style={styles.instead}>
            {reading === 'loading' ? (
              <View role="progressbar" aria-label={texts.loading}>
                <Spinner size="large" />
              </View>
            ) : (
              <Text tone="quiet" style={styles.words}>
                {texts[reading]}
              </Text>
            )}
          </View>
        )}
      </View>
      <View style={styles.note}>
        {offline && (
          <>
            <Icon name="wifi-off" size={15} color={ink.faint} />
            <Text variant="caption" tone="quiet" style={styles.noteText}>
              {texts.offline}
            </Text>
          </>
        )}
      </View>
      <Button kind="quiet" label={texts.refresh} onPress={refresh} />
    </>
  );
}

function Statistics({ summary, texts }: { readonly summary: FailureSummary; readonly texts: HistoryTexts }) {
  const styles = useStyles();
  const { attempts, failures } = summary;
  const rate = new Intl.NumberFormat(locale.current(), { maximumFractionDigits: 2 }).format((100 * failures) / attempts);
  return (
    <>
      <View>
        <View style={styles.rate}>
          <Text variant="hero" style={styles.number}>
            {attempts === 0 ? texts.nothing : `${rate}%`}
          </Text>
          <Text tone="quiet" style={styles.number}>
            {texts.failures(failures)}
          </Text>
        </View>
        <Text variant="caption" tone="faint">
          {texts.basis}
        </Text>
      </View>
      <FailureTrend summary={summary} texts={texts} />
    </>
  );
}

/** The chosen computer; without a choice, all of them. Only a look that succeeded can tell. */
function isComputerOffline({ deviceRefreshState, availableDevices, selectedDeviceId }: RuntimeData): boolean {
  if (deviceRefreshState !== 'success') return false;
  const computers = availableDevices.filter(isComputerDevice);
  const asked = selectedDeviceId === null ? computers : computers.filter(({ id }) => id === selectedDeviceId);
  return asked.length > 0 && asked.every(({ status }) => status === 'offline');
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  ground: { flex: 1, backgroundColor: colors.bgBase },
  page: { width: '100%', maxWidth: MOST_PAGE_WIDTH, alignSelf: 'center', paddingHorizontal: spacing.lg, gap: spacing.md },
  // The word lines up with the text below; its touch area reaches past the margin.
  back: { alignSelf: 'flex-start', paddingHorizontal: spacing.md, marginLeft: -spacing.md },
  // Whatever stands here is as high, so that the button below stays under the thumb.
  statistics: { minHeight: 296, gap: spacing.xl },
  instead: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  words: { textAlign: 'center' },
  rate: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', gap: spacing.xs },
  number: { fontVariant: ['tabular-nums'] },
  note: { minHeight: 17, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  noteText: { flex: 1 },
}));
