import { Redirect, Stack } from 'expo-router';
import { useEffect, useState } from 'react';
import { ScrollView } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { projectTransportDiagnosticNumbers } from '../../features/control-plane/diagnostics/model/report-numbers';
import type { RuntimeState } from '../../features/control-plane/runtime/published-state';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { IconButton } from '../ui/IconButton';
import { EventRing } from './EventRing';
import { HandOver } from './HandOver';
import { LatencyCard } from './LatencyCard';
import { LiveState } from './LiveState';
import { pageTexts as texts } from './page-texts';
import { StorageUsageSection } from './StorageUsageSection';
import { TrafficMonitorSection } from './TrafficMonitorSection';

/** How the link does, for developers. Without their switch the page does not exist. */
export function DiagnosticsScreen() {
  return useOrvoStore((state) => state.diagnosticsUnlocked) ? <DiagnosticsBody /> : <Redirect href="/" />;
}

const takeSnapshot = ({ getTransportEvents, getChannelFacts, buildTransportDiagnostics }: RuntimeState) => ({
  events: getTransportEvents(),
  channel: getChannelFacts(),
  numbers: projectTransportDiagnosticNumbers(buildTransportDiagnostics()),
});

function DiagnosticsBody() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { store } = useCore();
  // What moves all the time is shown as it was at one moment.
  const [snapshot, setSnapshot] = useState(() => takeSnapshot(store.getState()));
  const refresh = () => {
    setSnapshot(takeSnapshot(store.getState()));
  };
  // A reload may lead here before the history of earlier runs is read.
  useEffect(() => {
    let isSeen = true;
    void store
      .getState()
      .hydrateDiagnostics()
      .then(() => {
        if (isSeen) setSnapshot(takeSnapshot(store.getState()));
      });
    return () => {
      isSeen = false;
    };
  }, [store]);
  useSurfaceTag('diagnostics');
  return (
    <TitledPage
      title={texts.title}
      onBack={useSafeBack()}
      end={<IconButton icon="refresh" label={texts.refresh} onPress={refresh} style={styles.refresh} />}
    >
      <Stack.Screen options={{ headerShown: false }} />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[styles.content, { paddingBottom: bottom + 24 }]}
      >
        <LiveState channel={snapshot.channel} numbers={snapshot.numbers} />
        <LatencyCard onEnd={refresh} />
        <TrafficMonitorSection />
        <StorageUsageSection />
        <HandOver />
        <EventRing events={snapshot.events} />
      </ScrollView>
    </TitledPage>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  refresh: { marginRight: -10 },
  content: { width: '100%', maxWidth: 560, alignSelf: 'center', gap: spacing.md, paddingTop: spacing.sm },
}));
