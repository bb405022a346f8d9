import { useIsFocused } from 'expo-router';
import { useEffect, useSyncExternalStore } from 'react';
import { View } from 'react-native';
import { isLimited, relayLimitNotice } from '../../features/control-plane/assets/model/relay-facts';
import { attachmentBulkCapable } from '../../features/control-plane/connection/model/transport-capabilities';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { Text } from '../ui/Text';

/** Says that a relay carries no more files today, or fewer than usual. It asks only while somebody looks and a relay is in use. */
export function RelayAllowanceBanner() {
  const styles = useStyles();
  const isShown = useIsFocused();
  const isSeen = useFocusedForeground();
  const isRelayed = useOrvoStore((state) => state.transportMode === 'webrtc' && state.rtcRoute === 'relay' && attachmentBulkCapable(state));
  const place = useOrvoStore((state) => `${state.runtimeConfig.deviceId} ${state.networkRevision}`);
  const getRelayQuotaFacts = useOrvoStore((state) => state.getRelayQuotaFacts);
  const subscribeRelayQuota = useOrvoStore((state) => state.subscribeRelayQuota);
  const refreshRelayQuota = useOrvoStore((state) => state.refreshRelayQuota);
  const facts = useSyncExternalStore(subscribeRelayQuota, getRelayQuotaFacts);

  useEffect(() => {
    if (!isSeen || !isRelayed) return undefined;
    const left = new AbortController();
    const ask = () => {
      if (!left.signal.aborted && getRelayQuotaFacts() === null) void refreshRelayQuota(left.signal);
    };
    // Several may be told of the same end; whoever comes with new facts spares the question.
    const stop = subscribeRelayQuota(() => {
      queueMicrotask(ask);
    });
    void refreshRelayQuota(left.signal);
    return () => {
      stop();
      left.abort();
    };
  }, [isSeen, isRelayed, place, getRelayQuotaFacts, subscribeRelayQuota, refreshRelayQuota]);

  if (!isShown || !isRelayed || facts === null || !isLimited(facts)) return null;
  const { title, detail } = relayLimitNotice(facts, clock.wall());
  return (
    <View role="status" aria-live="polite" style={styles.banner}>
      <Text variant="label">{title}</Text>
      <Text variant="caption" tone="quiet">
        {detail}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  banner: {
    gap: spacing.xxs,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
}));
