import { useState } from 'react';
import type { StyleProp, TextStyle } from 'react-native';
import { firstUnits } from '../../../lib/cut-text';
import { isDrawnWhole } from '../../../lib/most-drawn';
import { makeStyles } from '../../theme/make-styles';
import { TextSelectSheet } from '../conversation/TextSelectSheet';
import { Pressable } from '../ui/Pressable';
import { Text, type TextTone } from '../ui/Text';
import { AgentText } from './AgentText';
import { talkTexts as texts } from './texts';

/** No computer carries a longer letter: whoever sends more has made the program for it. */
const LONGEST = 15_000;
/** What stands for a longer one. */
const BEGINNING = 1000;
const FIRST_LINES = 20;

interface WrittenTextProps {
  readonly text: string;
  readonly byAgent?: boolean;
  readonly tone?: TextTone;
  readonly style?: StyleProp<TextStyle>;
}

/** What somebody has written to the user, as plain text. Of more than a page can bear the beginning is there, and the way to all of it. */
export function WrittenText({ text, byAgent = false, tone = 'plain', style }: WrittenTextProps) {
  const styles = useStyles();
  const [isOpen, setOpen] = useState(false);
  const words = text.trim();
  const isWhole = isDrawnWhole(words, LONGEST);
  const shown = isWhole ? words : `${firstUnits(words, BEGINNING).split('\n', FIRST_LINES).join('\n')}…`;
  return (
    <>
      <Text variant="reading" tone={tone} selectable style={style}>
        {byAgent ? <AgentText text={shown} /> : shown}
      </Text>
      {!isWhole && (
        <Pressable
          role="button"
          onPress={() => {
            setOpen(true);
          }}
          style={styles.more}
        >
          <Text variant="label" tone={tone} style={[style, styles.words]}>
            {texts.whole}
          </Text>
        </Pressable>
      )}
      {isOpen && (
        <TextSelectSheet
          text={words}
          onClose={() => {
            setOpen(false);
          }}
        />
      )}
    </>
  );
}

const useStyles = makeStyles(({ size }) => ({
  more: { minHeight: size.touchMin, justifyContent: 'center' },
  words: { textDecorationLine: 'underline' },
}));
