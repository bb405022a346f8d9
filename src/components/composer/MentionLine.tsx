import { useState } from 'react';
import { View, type TextLayoutLine } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useAppLink } from '../mini-apps/use-app-link';
import { FeedbackText } from '../ui/link-wave/FeedbackText';
import { Text } from '../ui/Text';
import { inputLetters } from './input-text';
import { type AppInText, namePartsOf, type Paragraph } from './mentions/paragraphs';
import { ParagraphText } from './ParagraphText';

/** A paragraph of what is being written. Touches go to the input below, except for those on the names of apps. */
export function MentionLine({ paragraph }: { readonly paragraph: Paragraph }) {
  const styles = useStyles();
  const [lines, setLines] = useState<readonly TextLayoutLine[]>([]);
  /** How wide texts are, each in one line. The phone only tells where lines are, not where words are. */
  const [widths, setWidths] = useState<ReadonlyMap<string, number>>(new Map());
  const names = namePartsOf(
    paragraph,
    lines.map(({ text }) => text),
  );
  const measured = new Set(names.flatMap(({ before, through }) => [before, through]).filter(Boolean));
  const widthOf = (text: string) => (text === '' ? 0 : widths.get(text));
  return (
    <View style={styles.open}>
      <View aria-hidden style={styles.closed}>
        <ParagraphText
          paragraph={paragraph}
          {...(paragraph.some(({ app }) => app !== undefined) && {
            onTextLayout: ({ nativeEvent }) => {
              setLines(nativeEvent.lines);
            },
          })}
        />
        <View style={styles.scale}>
          {Array.from(measured, (text) => (
            <Text
              key={text}
              style={styles.letters}
              onLayout={({ nativeEvent: { layout } }) => {
                setWidths((known) => new Map(known).set(text, layout.width));
              }}
            >
              {text}
            </Text>
          ))}
        </View>
      </View>
      {names.map(({ app, name, line, before, through }) => {
        const [left, right, place] = [widthOf(before), widthOf(through), lines[line]];
        if (left === undefined || right === undefined || place === undefined) return null;
        const box = { left: place.x + left, top: place.y, width: right - left, height: place.height };
        return <NameBox key={`${line}:${before}`} app={app} name={name} part={through.slice(before.length)} box={box} />;
      })}
    </View>
  );
}

interface NameBoxProps {
  readonly app: AppInText;
  readonly name: string;
  /** As much of it as stands in this line. */
  readonly part: string;
  readonly box: { readonly left: number; readonly top: number; readonly width: number; readonly height: number };
}

/** The name once more, unseen until a finger lights it up. */
function NameBox({ app: { id, href }, name, part, box }: NameBoxProps) {
  const styles = useStyles();
  const { open, showMenu } = useAppLink(id, href);
  return (
    <View style={[styles.box, box]}>
      <FeedbackText
        role="link"
        aria-label={name}
        numberOfLines={1}
        ellipsizeMode="clip"
        onPress={open}
        onLongPress={showMenu}
        style={styles.light}
      >
        {part}
      </FeedbackText>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  open: { pointerEvents: 'box-none' },
  closed: { pointerEvents: 'none' },
  scale: { position: 'absolute', opacity: 0, width: 20_000, flexDirection: 'row' },
  letters: inputLetters,
  box: { position: 'absolute' },
  light: { ...inputLetters, color: `${colors.accentBright}00` },
}));
