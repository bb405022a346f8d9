import { useState } from 'react';
import { View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import {
  connectionPathOf,
  CONNECTION_PATH_ICONS,
  describeConnectionPath,
} from '../../features/control-plane/connection/model/connection-path-view';
import { retryStep } from '../../features/control-plane/connection/model/retry-step';
import { deviceConnectionLocale, deviceCopy } from '../../features/control-plane/core/copy/copy';
import { showDialog } from '../../platform/dialog';
import { shareText } from '../../platform/sharing/share-text';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { usePress } from '../page-work/use-press';
import { useOrvoStore, useCore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { ListRow } from '../ui/rows/ListRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { SwitchRow } from '../ui/rows/SwitchRow';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { connectionTexts } from './connection-texts';

/** How the phone reaches the computer and what helps when it does not; what is reported of that, and what can be handed to helpers. */
export function ConnectionSection() {
  const texts = connectionTexts[deviceConnectionLocale()];
  const { isLinkTelemetryEnabled, setLinkTelemetryEnabled } = useCore().diagnostics.telemetry;
  const buildTransportDiagnostics = useOrvoStore((state) => state.buildTransportDiagnostics);
  const [reports, setReports] = useState(isLinkTelemetryEnabled);
  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup>
        <Path />
        <SwitchRow
          {...texts.report}
          on={reports}
          onTurn={(on) => {
            setReports(on);
            setLinkTelemetryEnabled(on);
          }}
        />
        <Reported />
        <ListRow
          icon="share"
          title={texts.share}
          onPress={() => {
            // Whoever changes their mind needs no words about it.
            shareText(buildTransportDiagnostics(), 'orvo-diagnostics').catch(() => undefined);
          }}
        />
      </RowGroup>
    </>
  );
}

function Path() {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const texts = connectionTexts[deviceConnectionLocale()];
  const copy = deviceCopy();
  const view = useOrvoStore(useShallow(connectionPathOf));
  const { title, pathLabel, readinessLabel, reasonLabel, actionLabel, writableLabel, stateLine } = describeConnectionPath(view, copy);
  const color = { ok: ink.ok, warn: ink.warn, accent: colors.accentBright, muted: ink.faint }[view.tone];
  const retry = useRetry();
  return (
    <View style={styles.path}>
      <Text variant="title">{title}</Text>
      <View accessible aria-label={texts.spoken(pathLabel, readinessLabel)} style={styles.line}>
        <Icon name={CONNECTION_PATH_ICONS[view.path]} size={15} color={color} />
        <Text variant="caption" style={[styles.words, { color }]}>
          {stateLine}
        </Text>
      </View>
      {reasonLabel !== '' && <Text>{reasonLabel}</Text>}
      <Text variant="caption" tone="quiet">
        {writableLabel}
      </Text>
      {view.action === 'retry' && <Button kind="quiet" icon="refresh" label={actionLabel} onPress={retry} style={styles.retry} />}
      {view.action === 'choose-device' && (
        <View style={styles.line}>
          <Icon name="arrow-up" size={15} color={colors.accentBright} />
          <Text variant="caption" tone="accent" style={styles.words}>
            {copy.hintChooseDevice}
          </Text>
        </View>
      )}
    </View>
  );
}

function useRetry() {
  const { store } = useCore();
  return () => {
    const state = store.getState();
    const steps = {
      'read computers': state.refreshAvailableDevices,
      'look again': state.reconcileForegroundTransport,
      connect: state.connect,
    };
    // What becomes of it shows above.
    Promise.resolve(steps[retryStep(state)]()).catch(() => undefined);
  };
}

/** What the link service has of this account, and the way to be rid of it. */
function Reported() {
  const styles = useStyles();
  const { ink } = useTheme();
  const texts = connectionTexts[deviceConnectionLocale()];
  const { deleteOwnLinkTelemetry } = useCore().diagnostics.telemetry;
  const { busy, press } = usePress();
  const isRoomy = useIsRoomy();
  const [outcome, setOutcome] = useState(texts.idle);
  const remove = () =>
    press('delete', deleteOwnLinkTelemetry, {
      done(answer) {
        if (answer.ok) setOutcome(texts.deleted(answer.deleted));
        else setOutcome(answer.isRefused ? texts.notDeleted(answer.message) : texts.unconfirmed);
      },
    });
  const ask = () => {
    const buttons = [
      { text: texts.cancel, style: 'cancel' },
      { text: texts.delete, style: 'destructive', onPress: () => void remove() },
    ] as const;
    showDialog({ title: texts.question, message: texts.meaning, buttons });
  };
  const button = (
    <Pressable
      role="button"
      aria-label={texts.deleteSpoken}
      disabled={busy !== null}
      onPress={ask}
      style={[styles.delete, busy !== null && styles.resting]}
    >
      <Icon name="trash" size={15} color={ink.warn} />
      <Text variant="label" tone="warn">
        {texts.delete}
      </Text>
    </Pressable>
  );
  return (
    <>
      <ListRow title={texts.reported} subtitle={busy === null ? outcome : texts.deleting} right={isRoomy && button} />
      {!isRoomy && <View style={styles.below}>{button}</View>}
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  path: { gap: 6, paddingHorizontal: spacing.lg, paddingVertical: 14 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  words: { flexShrink: 1 },
  retry: { marginTop: spacing.sm, backgroundColor: colors.accentSoft },
  delete: {
    minHeight: size.touchMin,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: 14,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
  },
  below: { alignItems: 'flex-end', paddingHorizontal: spacing.lg, paddingBottom: spacing.md },
  resting: { opacity: 0.5 },
}));
