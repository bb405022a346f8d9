import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { deviceConnectionLocale } from '../../features/control-plane/core/copy/copy';
import { makeStyles } from '../../theme/make-styles';
import { DeactivateSection } from '../account/DeactivateSection';
import { ModelSection } from '../providers/ModelSection';
import { AboutSection } from '../settings/AboutSection';
import { DataSection } from '../settings/DataSection';
import { NotifySoundRow } from '../settings/NotifySoundRow';
import { PowerSaveSection } from '../settings/PowerSaveSection';
import { PowerSection } from '../settings/PowerSection';
import { ThemeSection } from '../settings/ThemeSection';
import { UsageSection } from '../settings/UsageSection';
import { useOrvoStore } from '../shell/app-core';
import { lazyPart } from '../shell/lazy-part';
import { usePageName } from '../shell/place/use-page-name';
import { ScrollAboveKeyboard } from '../shell/ScrollAboveKeyboard';
import { Button } from '../ui/Button';
import { LinkRow } from '../ui/rows/LinkRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { Text } from '../ui/Text';
import { TopBar } from '../ui/TopBar';
import { AccountCard } from './AccountCard';
import { BalanceCard, type BalanceCardProps } from './BalanceCard';
import { ConnectionSection } from './ConnectionSection';
import { DeviceCard, type DeviceCardProps } from './DeviceCard';
import { LogoutButton } from './LogoutButton';
import { profileTexts as texts } from './texts';

const LinkScenarioRow = lazyPart(() => import('./LinkScenarioRow'));

interface ProfilePageProps extends Omit<DeviceCardProps, 'selectionRequired'> {
  readonly balance: BalanceCardProps;
  readonly buildStamp: string;
  readonly onBack: () => void;
  readonly onDiagnostics: () => void;
}

/** All that belongs to the signed-in user: account, credits, computers and settings. */
export function ProfilePage({ balance, buildStamp, onBack, onDiagnostics, ...device }: ProfilePageProps) {
  const { onFailureHistory } = device;
  const styles = useStyles();
  usePageName(texts.title);
  const insets = useSafeAreaInsets();
  const user = useOrvoStore((state) => state.accountUser);
  const accountBaseUrl = useOrvoStore((state) => state.runtimeConfig.accountBaseUrl);
  const diagnosticsUnlocked = useOrvoStore((state) => state.diagnosticsUnlocked);
  const error = useOrvoStore((state) => state.error);
  return (
    <ScrollAboveKeyboard
      style={styles.page}
      contentContainerStyle={[styles.content, { paddingTop: insets.top, paddingBottom: insets.bottom + 24 }]}
    >
      <TopBar title={texts.title} back={{ label: texts.back, onPress: onBack }} />
      {user !== null && <AccountCard user={user} accountBaseUrl={accountBaseUrl} />}
      <BalanceCard {...balance} />
      <SectionTitle title={texts.devices} />
      <DeviceCard {...device} />
      <Button
        kind="quiet"
        label={texts.failureHistory[deviceConnectionLocale()]}
        onPress={onFailureHistory}
        style={styles.failureHistory}
      />
      <ModelSection />
      <UsageSection />
      {diagnosticsUnlocked && (
        <>
          <SectionTitle title={texts.diagnostics} />
          <RowGroup>
            <LinkRow first icon="activity" {...texts.diagnosticsEntry} onPress={onDiagnostics} />
          </RowGroup>
          <LinkScenarioRow />
        </>
      )}
      <ThemeSection />
      <DataSection />
      <NotifySoundRow />
      <PowerSection />
      <PowerSaveSection />
      <ConnectionSection />
      <AboutSection />
      <View style={styles.logout}>
        <LogoutButton />
        <DeactivateSection />
      </View>
      {error !== null && error !== '' && <Text tone="danger">{error}</Text>}
      <Text variant="caption" tone="faint" style={styles.footer}>
        {texts.footer(buildStamp)}
      </Text>
    </ScrollAboveKeyboard>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  content: { width: '100%', maxWidth: 560, alignSelf: 'center', paddingHorizontal: spacing.lg, gap: spacing.md },
  failureHistory: { alignSelf: 'flex-start', paddingHorizontal: 0 },
  logout: { marginTop: spacing.xl, gap: spacing.sm },
  footer: { textAlign: 'center', marginTop: spacing.sm },
}));
