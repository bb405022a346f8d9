import { memo, useEffect, useState } from 'react';
import { View } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { HeldRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { AppLinkedText } from './AppLinkedText';
import { OwnBubble } from './OwnBubble';
import { SentPart } from './SentPart';

const ARMED_MS = 3000;

/** A message that has not reached the assistant yet, and the way to take it back. */
export const HeldRow = memo(function HeldRow({ row, onRecall }: { readonly row: Row; readonly onRecall?: (() => void) | undefined }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const isOnItsWay = row.queue === 'sending' || row.queue === 'confirming';
  const caption = (
    <View style={[styles.caption, onRecall === undefined && styles.plain]}>
      <Icon name="clock" size={12} color={ink.faint} />
      <Text variant="tiny" tone="faint" style={styles.state}>
        {stateText(row.queue)}
      </Text>
      {onRecall !== undefined && <Recall onRecall={onRecall} />}
    </View>
  );
  return (
    <OwnBubble ground={isOnItsWay ? 'pale' : 'grey'} caption={caption}>
      {row.parts?.map((part, index) => <SentPart key={index} part={part} pale />) ?? (
        <Text variant="reading" tone={isOnItsWay ? 'plain' : 'quiet'}>
          <AppLinkedText text={row.text} />
        </Text>
      )}
    </OwnBubble>
  );
});

function stateText(queue: string | undefined): string {
  const { outbox, deliveryActions } = deviceCopy();
  if (queue === 'sending') return outbox.sending;
  if (queue === 'paused' || queue === 'confirming' || queue === 'steer' || queue === 'followUp') return deliveryActions[queue];
  return outbox.queued;
}

/** Two taps: the first only asks whether it is meant, and is forgotten after a while. */
function Recall({ onRecall }: { readonly onRecall: () => void }) {
  const styles = useStyles();
  const [armed, setArmed] = useState(false);
  useEffect(() => {
    if (!armed) return undefined;
    return clock.schedule(() => {
      setArmed(false);
    }, ARMED_MS);
  }, [armed]);
  const { deliveryActions } = deviceCopy();
  return (
    <Pressable
      role="button"
      aria-live="polite"
      onPress={() => {
        setArmed(!armed);
        if (armed) onRecall();
      }}
      style={styles.target}
    >
      <View style={[styles.recall, armed && styles.armed]}>
        <Text variant="tiny" tone={armed ? 'danger' : 'faint'} style={styles.strong}>
          {armed ? deliveryActions.confirmRecall : deliveryActions.recall}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  caption: { minHeight: 26, marginTop: spacing.xs, maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 5, paddingRight: 2 },
  plain: { minHeight: 20 },
  state: { flexShrink: 1 },
  // Easier to hit than the words are high.
  target: { minHeight: size.touchMin, marginVertical: -9, marginLeft: 2, justifyContent: 'center' },
  recall: { minHeight: 32, paddingHorizontal: 10, borderRadius: 16, justifyContent: 'center' },
  armed: { backgroundColor: colors.dangerSoft },
  strong: { fontWeight: '600' },
}));
