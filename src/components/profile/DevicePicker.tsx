import { View } from 'react-native';
import type { Computer } from '../../features/control-plane/account/model/computer';
import { devicePickerPhase } from '../../features/control-plane/account/model/device-picker';
import { makeStyles } from '../../theme/make-styles';
import { maskAccountPhone } from '../account/account-words';
import { BrandHeader } from '../account/BrandHeader';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Sheet } from '../ui/Sheet';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { ComputerRow } from './ComputerRow';
import type { DeviceCardProps } from './DeviceCard';
import { LogoutButton } from './LogoutButton';
import { deviceTexts as texts, profileTexts } from './texts';
import type { DeviceChoice } from './use-device-choice';

interface DevicePickerProps extends Required<Omit<DeviceCardProps, 'websiteUrl'>> {
  readonly computers: readonly Computer[];
  readonly choice: DeviceChoice;
}

export function DevicePicker({ computers, choice, selectionRequired, onFailureHistory }: DevicePickerProps) {
  const styles = useStyles();
  const phase = useOrvoStore((state) => devicePickerPhase(state.deviceSelectionState, state.deviceRefreshState, state.availableDevices));
  const refreshing = useOrvoStore((state) => state.deviceRefreshState === 'refreshing');
  const user = useOrvoStore((state) => state.accountUser);
  const connectedId = useOrvoStore((state) => (state.connectionState === 'connected' ? state.runtimeConfig.deviceId : ''));
  const isLive = useOrvoStore((state) => state.realtimeHealth === 'live');
  return (
    <Sheet
      title={selectionRequired ? texts.choose : texts.switch}
      {...(selectionRequired ? { above: <BrandHeader compact={false} /> } : { dismiss: { label: texts.close, onPress: choice.hide } })}
    >
      {selectionRequired && (
        <View>
          <Text variant="label" numberOfLines={1}>
            {user?.name}
          </Text>
          <Text variant="caption" tone="quiet" numberOfLines={1}>
            {maskAccountPhone(user?.email ?? '')}
          </Text>
        </View>
      )}
      <View style={styles.list}>
        {computers.length > 0 ? (
          computers.map((computer) => (
            <ComputerRow
              key={computer.id}
              computer={computer}
              selected={connectedId === computer.id}
              inStep={connectedId === computer.id && isLive}
              switchingId={choice.switchingId}
              onPress={() => void choice.handleSwitch(computer)}
            />
          ))
        ) : (
          <View style={styles.empty}>
            <NoComputers phase={phase} choice={choice} />
          </View>
        )}
      </View>
      {phase === 'offline' && <Text tone="quiet">{texts.allOffline}</Text>}
      <View>
        <Button kind="plain" icon="refresh" label={texts.refresh} busy={refreshing} onPress={choice.retry} style={styles.link} />
        {selectionRequired && (
          <Button kind="plain" icon="wifi" label={profileTexts.failureHistory.zh} onPress={onFailureHistory} style={styles.link} />
        )}
      </View>
      {selectionRequired && <LogoutButton />}
    </Sheet>
  );
}

function NoComputers({ phase, choice }: { readonly phase: ReturnType<typeof devicePickerPhase>; readonly choice: DeviceChoice }) {
  const styles = useStyles();
  if (phase === 'loading') return <Spinner size="large" />;
  if (phase === 'error') return <Button kind="secondary" label={texts.readAgain} onPress={choice.retry} />;
  return (
    <>
      <Text>{texts.install}</Text>
      <Button
        role="link"
        kind="quiet"
        icon="download"
        label={texts.download}
        spoken={texts.downloadSpoken}
        onPress={() => void choice.openDesktopDownload()}
        style={styles.download}
      />
      <Text variant="caption" tone="quiet">
        {texts.installed}
      </Text>
    </>
  );
}

const useStyles = makeStyles(({ panel, spacing, size }) => ({
  // Room for two, so that for most people nothing moves when the list comes.
  list: { minHeight: 144, gap: spacing.sm },
  link: { alignSelf: 'flex-start', paddingHorizontal: 0 },
  download: { ...panel, minHeight: size.inputPill, borderRadius: size.inputPill / 2 },
  empty: { flex: 1, justifyContent: 'center', gap: spacing.sm },
}));
