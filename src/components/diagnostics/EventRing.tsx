import { View } from 'react-native';
import { entryOf } from '../../../lib/records';
import type { TransportEvent } from '../../features/control-plane/diagnostics/model/transport-event';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { eventTime } from './live-words';
import { pageTexts as texts } from './page-texts';
import { Panel } from './Panel';

/** What happened between the phone and the computer, the newest first. */
export function EventRing({ events }: { readonly events: readonly TransportEvent[] }) {
  const styles = useStyles();
  return (
    <Panel title={texts.events(events.length)}>
      {events.length === 0 && <Text tone="quiet">{texts.noEvents}</Text>}
      <View>
        {events.map(({ at, kind, ok, detail, count = 1 }, place) => (
          <View key={place} style={[styles.event, place > 0 && styles.divided]}>
            <Text variant="caption" tone={ok === null ? 'faint' : ok ? 'ok' : 'danger'} style={styles.mark}>
              {ok === null ? '·' : ok ? '✓' : '✗'}
            </Text>
            <View style={styles.words}>
              <View style={styles.head}>
                <Text variant="caption" style={styles.kind}>
                  {entryOf<string>(texts.kinds, kind) ?? kind}
                </Text>
                <Text variant="caption" tone="faint" style={styles.time}>
                  {eventTime(at)}
                </Text>
              </View>
              <Text variant="caption" tone="quiet" numberOfLines={2}>
                {count > 1 ? `${detail} ×${count}` : detail}
              </Text>
            </View>
          </View>
        ))}
      </View>
    </Panel>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  event: { flexDirection: 'row', gap: spacing.sm, paddingVertical: spacing.sm },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  mark: { width: 12, textAlign: 'center' },
  words: { flex: 1, minWidth: 0 },
  head: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.sm },
  kind: { fontWeight: '600' },
  time: { fontVariant: ['tabular-nums'] },
}));
