import { memo } from 'react';
import { View } from 'react-native';
import type { AssistantRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { formatTurnDuration } from '../../features/control-plane/sessions/model/rows/turn-timing';
import { makeStyles } from '../../theme/make-styles';
import { TextPlace } from '../pictures/LocalMarkdownImage';
import { Markdown } from '../rich-text/Markdown';
import { Spoken } from '../ui/Spoken';
import { Text } from '../ui/Text';
import { HeldMark } from './HeldMark';
import { Blinking } from './motions';
import { rowTexts as texts } from './texts';

/** A piece of an answer that is too long to be drawn at once. */
export interface AnswerPart {
  readonly text: string;
  readonly definitions: string;
  /** It stands there as it was written. */
  readonly plain?: true;
  readonly first: boolean;
  readonly last: boolean;
}

interface AssistantRowProps {
  readonly row: Row;
  /** Default: all of it. */
  readonly part?: AnswerPart | undefined;
}

/** The assistant's words. While they arrive a cursor stands below them, where the turn's duration follows. */
export const AssistantRow = memo(function AssistantRow({ row, part }: AssistantRowProps) {
  const styles = useStyles();
  const { first, last, text, definitions, plain = false } = part ?? { first: true, last: true, text: row.text, definitions: '' };
  const growing = row.streaming && last;
  return (
    <View style={[styles.answer, first && styles.first, last && styles.last]}>
      {first && <Spoken role="heading">{texts.orvoSaid}</Spoken>}
      <TextPlace value={row}>
        {plain ? <Text variant="reading">{text}</Text> : <Markdown text={text} definitions={definitions} growing={growing} />}
      </TextPlace>
      {growing && (
        <View style={styles.foot}>
          <Blinking style={styles.cursor} />
        </View>
      )}
      {last && !row.streaming && row.turnTiming !== undefined && (
        <Text variant="tiny" tone="faint" style={styles.foot}>
          {texts.turnTook(formatTurnDuration(row.turnTiming.durationMs))}
        </Text>
      )}
      <HeldMark first={first} last={last} corner="left" />
    </View>
  );
});

const useStyles = makeStyles(({ colors, radius, spacing }) => ({
  answer: { gap: spacing.sm, paddingHorizontal: 14, paddingBottom: spacing.sm, backgroundColor: colors.bgPanel },
  first: { paddingTop: spacing.md, borderTopLeftRadius: radius.bubble, borderTopRightRadius: radius.bubble },
  last: { paddingBottom: spacing.md, borderBottomLeftRadius: 5, borderBottomRightRadius: radius.bubble },
  foot: { minHeight: 18, paddingTop: 2 },
  cursor: { width: 7, height: 7, marginTop: 4, marginLeft: 3, borderRadius: 4, backgroundColor: colors.accent },
}));
