import { useEffect, useState, useSyncExternalStore } from 'react';
import { Animated, Platform } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { messageOf } from '../../../lib/coded-error';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { useChatStatus } from './ChatStatusProvider';
import { showStatusDetails } from './show-status-details';
import { StatusPill } from './StatusPill';
import { statusTexts } from './texts';
import { useChatStatusHost } from './use-chat-status-host';
import { useChatStatusNotice } from './use-chat-status-notice';

const FADE_OUT_DELAY_MS = 1200;
const FADE_OUT_MS = 220;
const FADE_IN_MS = 180;

const isLinkHealthy = ({ connectionState, realtimeHealth, realtimeSyncStatus, runtimeConfig }: RuntimeData) =>
  runtimeConfig.deviceId !== '' &&
  connectionState === 'connected' &&
  realtimeHealth === 'live' &&
  !['syncing', 'retrying', 'failed'].includes(realtimeSyncStatus);

interface StatusHostProps {
  readonly modal?: boolean;
  readonly active?: boolean;
  readonly depth?: number;
}

/** Shows this window's notice above everything else in it; touches beside the pill pass through. */
export function StatusHost({ modal = false, active = true, depth = 0 }: StatusHostProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { store } = useChatStatus();
  const { item, invoke } = useChatStatusHost(modal, active, depth);
  const failure = useChatStatusNotice(null, { surface: 'status-action-error', active });
  const healthy = useSyncExternalStore(store.subscribe, () => isLinkHealthy(store.getState()));
  const [opacity] = useState(() => new Animated.Value(0));

  const lease = item?.lease;
  const kind = item?.notice.kind;
  const leaving = healthy && lease?.surface === 'global-health' && (kind === 'progress' || kind === 'offline');
  useEffect(() => {
    if (lease === undefined) {
      opacity.setValue(0);
      return undefined;
    }
    const fade = Animated.timing(opacity, {
      toValue: leaving ? 0 : 1,
      duration: leaving ? FADE_OUT_MS : FADE_IN_MS,
      delay: leaving ? FADE_OUT_DELAY_MS : 0,
      useNativeDriver: Platform.OS !== 'web',
    });
    fade.start();
    return () => {
      fade.stop();
    };
  }, [opacity, lease, leaving]);

  const explain = (entry: NonNullable<typeof item>) => {
    showStatusDetails({
      showDialog,
      entry,
      invoke,
      onFailure: (error) => {
        failure.publish({
          kind: 'error',
          text: statusTexts.actionFailed,
          details: error instanceof Error ? messageOf(error) : String(error),
          actions: [{ label: statusTexts.backToStatus, onPress: failure.clear, closes: true }],
        });
      },
    });
  };
  return (
    // Always there: of a place that comes with its words a screen reader says nothing.
    <Animated.View aria-live="polite" style={[styles.host, { top: top + 4, opacity }]}>
      {item !== null && (
        <StatusPill
          notice={item.notice}
          onPress={() => {
            explain(item);
          }}
        />
      )}
    </Animated.View>
  );
}

const useStyles = makeStyles(() => ({
  // Also over a panel that is drawn above what closes it.
  host: { position: 'absolute', zIndex: 2, left: 0, right: 0, alignItems: 'center', pointerEvents: 'box-none' },
}));
