import type { ComponentType, ReactNode } from 'react';
import type { TextProps } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { inputLetters } from './input-text';
import type { AppInText, Paragraph } from './mentions/paragraphs';

interface ParagraphTextProps extends Pick<TextProps, 'onTextLayout'> {
  readonly paragraph: Paragraph;
  /** What stands around the name of an app. */
  readonly Name?: ComponentType<{ readonly app: AppInText; readonly children: ReactNode }>;
}

/** A paragraph as the input breaks it into lines, with its names made out. */
export function ParagraphText({ paragraph, Name, onTextLayout }: ParagraphTextProps) {
  const styles = useStyles();
  return (
    <Text style={styles.line} textBreakStrategy="simple" onTextLayout={onTextLayout}>
      {paragraph.map(({ text, kind, app }, at) => {
        if (kind === 'plain') return text;
        const name = (
          <Text key={at} style={[styles.name, styles[kind]]}>
            {text}
          </Text>
        );
        return app === undefined || Name === undefined ? (
          name
        ) : (
          <Name key={at} app={app}>
            {name}
          </Name>
        );
      })}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  line: { ...inputLetters, minHeight: inputLetters.lineHeight, color: colors.text1 },
  name: { ...inputLetters, textDecorationLine: 'underline' },
  installed: { color: colors.accentBright },
  missing: { color: colors.text2 },
}));
