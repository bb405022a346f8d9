import { View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import type { Computer } from '../../features/control-plane/account/model/computer';
import {
  connectionPathOf,
  CONNECTION_PATH_ICONS,
  describeConnectionPath,
} from '../../features/control-plane/connection/model/connection-path-view';
import { getWorkspaceLabel } from '../../features/control-plane/core/config-labels';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useReach } from '../page-work/use-reach';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Card } from '../ui/rows/Card';
import { RowIcon } from '../ui/rows/RowIcon';
import { StatusDot } from '../ui/StatusDot';
import { Text } from '../ui/Text';
import { getPlatformLabel, statusLabel } from './device-words';
import { deviceTexts as texts } from './texts';

const selectComputer = ({ runtimeConfig, selectedDeviceId, connectionState }: RuntimeData) => ({
  deviceId: runtimeConfig.deviceId,
  workspacePath: runtimeConfig.workspacePath,
  hasSelection: selectedDeviceId !== null,
  online: connectionState === 'connected' && runtimeConfig.deviceId !== '',
});

interface CurrentComputerProps {
  readonly computers: readonly Computer[];
  readonly onSwitch: () => void;
}

export function CurrentComputer({ computers, onSwitch }: CurrentComputerProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { deviceId, workspacePath, hasSelection, online } = useOrvoStore(useShallow(selectComputer));
  const path = useOrvoStore(useShallow(connectionPathOf));
  const computer = computers.find(({ id }) => id === deviceId);
  const isAway = useReach() === 'away';
  const copy = deviceCopy();
  const { stateLine } = describeConnectionPath(path, copy);
  const pathLine = path.writable ? stateLine : `${stateLine} · ${copy.readOnlyShort}`;
  const inStep = online && path.path !== 'offline';
  const status =
    computer === undefined
      ? texts[inStep ? 'connected' : 'notConnected']
      : `${getPlatformLabel(computer.platform)} · ${statusLabel(computer, { inStep, switching: false, now: clock.wall() }).text}`;
  return (
    <Card label={texts.card}>
      <View style={styles.computer}>
        <RowIcon large name="monitor" />
        <View style={styles.words}>
          <Text variant="title" numberOfLines={2}>
            {computer?.name ?? (hasSelection ? texts.chosenMissing : texts.none)}
          </Text>
          <View style={styles.line}>
            <StatusDot tone={inStep ? 'ok' : 'quiet'} />
            <Text variant="caption" tone={inStep ? 'ok' : 'quiet'} style={styles.text}>
              {status}
            </Text>
          </View>
          {deviceId !== '' && (
            <View aria-hidden={isAway} style={[styles.road, isAway && styles.untold]}>
              {workspacePath !== '' && (
                <Text variant="caption" tone="quiet" numberOfLines={1}>
                  {texts.workspace(getWorkspaceLabel(workspacePath))}
                </Text>
              )}
              <View role="group" aria-label={texts.path(pathLine)} style={styles.line}>
                <Icon name={CONNECTION_PATH_ICONS[path.path]} size={13} color={path.writable ? colors.ok : colors.text2} />
                <Text variant="caption" tone={path.writable ? 'ok' : 'quiet'} style={styles.text}>
                  {pathLine}
                </Text>
              </View>
            </View>
          )}
        </View>
      </View>
      <Button kind="secondary" label={texts.switch} onPress={onSwitch} />
    </Card>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  computer: { flexDirection: 'row', gap: spacing.md },
  words: { flex: 1, minWidth: 0, gap: spacing.xs },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm - 2 },
  text: { flexShrink: 1 },
  road: { gap: spacing.xs },
  // Its place is kept: what stands below is pressed while the computer comes and goes.
  untold: { opacity: 0 },
}));
