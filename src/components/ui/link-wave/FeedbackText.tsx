import { useEffect, useState } from 'react';
import { StyleSheet, Text, type TextProps } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { useReducedMotion } from '../motion/use-reduced-motion';
import { createWave } from './create-wave';
import { readInk } from './ink';
import { linkTouch } from './link-touch';
import { waveChildren, type WaveFrame } from './wave-children';

/** A link that answers a finger: light runs from its middle to its ends. Only its own letters are drawn for that. */
export function FeedbackText({ onPress, onLongPress, style, children, ...text }: TextProps) {
  const { colors } = useTheme();
  const reduced = useReducedMotion();
  const [frame, setFrame] = useState<WaveFrame | null>(null);
  const [wave] = useState(() => createWave(setFrame));
  useEffect(() => wave.cancel, [wave]);
  const hearing = linkTouch({
    onIn() {
      wave.touchIn(reduced);
    },
    onOut: wave.touchOut,
    onPress(event) {
      wave.press(reduced);
      onPress?.(event);
    },
  });
  const holding: TextProps =
    onLongPress === undefined
      ? {}
      : {
          onLongPress(event) {
            wave.cancel();
            onLongPress(event);
          },
        };
  const feedback = readInk(colors.accent);
  const inks = { link: readInk(StyleSheet.flatten([style]).color, feedback), feedback, text: readInk(colors.text1) };
  // Always one element: React Native draws a text of plain letters anew once it holds more, and the touch would be lost.
  return (
    <Text {...text} {...hearing} {...holding} style={style}>
      <>{waveChildren(children, frame, inks)}</>
    </Text>
  );
}
