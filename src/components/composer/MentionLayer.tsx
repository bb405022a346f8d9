import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { sameFact } from '../../../lib/same-fact';
import { useAppsInStep } from '../market/use-apps-in-step';
import { useOrvoStore } from '../shell/app-core';
import { inputText, PADDING } from './input-text';
import { MentionLine } from './MentionLine';
import type { MentionProjection } from './mentions/mention-editor';
import { paragraphsOf } from './mentions/paragraphs';

/** Draws the text over an input that shows none of its own, so that names can stand out in it. */
export function MentionLayer({ projection, offset }: { readonly projection: MentionProjection; readonly offset: number }) {
  const apps = useOrvoStore((state) => state.apps);
  // Until the computer has said which apps there are, their names are quiet.
  useAppsInStep();
  const installed = new Set(apps.filter((app) => app.installed).map(({ id }) => id));
  return (
    <View style={styles.layer}>
      <View style={[styles.text, { transform: [{ translateY: -offset }] }]}>
        {paragraphsOf(projection, installed).map((paragraph, at) => (
          <Line key={at} paragraph={paragraph} />
        ))}
      </View>
    </View>
  );
}

/** Each paragraph is laid out by itself: a key in a long text costs no more than in a short one. */
const Line = memo(MentionLine, (before, after) => sameFact(before.paragraph, after.paragraph));

const { paddingLeft, paddingRight } = inputText;
const styles = StyleSheet.create({
  layer: { position: 'absolute', top: PADDING, left: 0, right: 0, bottom: PADDING, overflow: 'hidden', pointerEvents: 'box-none' },
  text: { paddingLeft, paddingRight, pointerEvents: 'box-none' },
});
