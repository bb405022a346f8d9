import { memo } from 'react';
import { View } from 'react-native';
import { sameFact } from '../../../shared/agent-contract/mobile-sync/same-fact';
import { makeStyles } from '../../theme/make-styles';
import { useAppsInStep } from '../market/use-apps-in-step';
import { useApp } from '../shell/app-core';
import { Text } from '../ui/Text';
import { inputText, PADDING } from './input-text';
import { paragraphsOf, type Paragraph } from './mentions/paragraphs';
import type { MentionProjection } from './mentions/mention-editor';

/** Draws the text over an input that shows none of its own, so that names can stand out in it. */
export function MentionLayer({ projection, offset }: { readonly projection: MentionProjection; readonly offset: number }) {
  const styles = useStyles();
  const apps = useApp((state) => state.apps);
  // Until the computer has said which apps there are, their names are quiet.
  useAppsInStep();
  const installed = new Set(apps.filter((app) => app.installed).map(({ id }) => id));
  return (
    <View style={styles.layer} aria-hidden>
      <View style={[styles.text, { transform: [{ translateY: -offset }] }]}>
        {paragraphsOf(projection, installed).map((paragraph, at) => (
          <Line key={at} paragraph={paragraph} />
        ))}
      </View>
    </View>
  );
}

/** Each paragraph is laid out by itself: a key in a long text costs no more than in a short one. */
const Line = memo(
  function Line({ paragraph }: { readonly paragraph: Paragraph }) {
    const styles = useStyles();
    return (
      <Text style={styles.line} textBreakStrategy="simple">
        {paragraph.map(({ text, kind }, at) =>
          kind === 'plain' ? (
            text
          ) : (
            <Text key={at} tone={kind === 'installed' ? 'accent' : 'quiet'} style={styles.name}>
              {text}
            </Text>
          ),
        )}
      </Text>
    );
  },
  (before, after) => sameFact(before.paragraph, after.paragraph),
);

const useStyles = makeStyles(({ colors }) => {
  const { paddingVertical: _, paddingLeft, paddingRight, ...letters } = inputText;
  return {
    layer: { position: 'absolute', top: PADDING, left: 0, right: 0, bottom: PADDING, overflow: 'hidden', pointerEvents: 'none' },
    text: { paddingLeft, paddingRight },
    line: { ...letters, minHeight: letters.lineHeight, color: colors.text1 },
    name: { ...letters, textDecorationLine: 'underline' },
  };
});
