import { Children, cloneElement, isValidElement, type ReactElement, type ReactNode } from 'react';
import { StyleSheet, Text, type TextStyle } from 'react-native';
import { linkWavePeak, mixInk, readInk, type Ink } from './ink';
import { isBlank, linkWaveUnits } from './wave-units';

export interface WaveFrame {
  /** From 0.12 up to 1. */
  readonly progress: number;
  /** Who wants things to stand still sees one flash of the whole link. */
  readonly reduced: boolean;
}

interface WaveInks {
  readonly link: Ink;
  readonly feedback: Ink;
  readonly text: Ink;
}

const MOST_SPANS = 48;

const smoothstep = (value: number) => {
  const x = Math.min(1, Math.max(0, value));
  return x * x * (3 - 2 * x);
};

/** How bright the unit at a place is: the middle first, the ends half a wave later. */
function glyphWaveStrength(position: number, count: number, progress: number): number {
  const centre = (count - 1) / 2;
  const halfGap = count % 2 === 1 ? 0 : 0.5;
  const offset = Math.max(0, Math.abs(position - centre) - halfGap) / Math.max(1, centre - halfGap);
  const local = progress - offset * 0.5;
  if (local <= 0 || local >= 0.4) return 0;
  return local < 0.12 ? smoothstep(local / 0.12) : 1 - smoothstep((local - 0.12) / 0.28);
}

type Parent = ReactElement<{ readonly children?: ReactNode; readonly style?: TextStyle }>;
const isParent = (node: ReactNode): node is Parent =>
  isValidElement<{ readonly children?: ReactNode }>(node) && node.props.children !== undefined;

const isWords = (node: ReactNode) => typeof node === 'string' || typeof node === 'number';

/** What is drawn and not written, a formula for example, adds nothing. */
const plainTextOf = (nodes: ReactNode): string =>
  Children.toArray(nodes)
    .map((node) => (isWords(node) ? String(node) : isParent(node) ? plainTextOf(node.props.children) : ''))
    .join('');

/**
 * The words of a link, each in its colour of this frame, or all as they are at rest. The elements around them stay the same ones: when an
 * element is replaced under the finger, a browser forgets the click.
 */
export function waveChildren(children: ReactNode, frame: WaveFrame | null, { link, feedback, text }: WaveInks): ReactNode {
  const total = frame === null ? 0 : linkWaveUnits(plainTextOf(children)).filter((unit) => !isBlank(unit)).length;
  const groupSize = Math.max(1, Math.ceil(total / MOST_SPANS));
  let painted = 0;
  let spans = 0;
  const paintText = (words: string, ink: Ink) => {
    if (frame === null) return words;
    const units = linkWaveUnits(words);
    const peak = linkWavePeak(ink, feedback, text);
    return Array.from({ length: Math.ceil(units.length / groupSize) }, (_, at) => {
      const group = units.slice(at * groupSize, (at + 1) * groupSize);
      const count = group.filter((unit) => !isBlank(unit)).length;
      if (count === 0) return group.join('');
      const strength = frame.reduced ? 1 : glyphWaveStrength(painted + (count - 1) / 2, total, frame.progress);
      painted += count;
      return (
        <Text key={`ink_${spans++}`} aria-hidden style={{ color: mixInk(ink, peak, strength) }}>
          {group.join('')}
        </Text>
      );
    });
  };
  const paint = (nodes: ReactNode, ink: Ink): ReactNode =>
    Children.map(nodes, (node) => {
      if (isWords(node)) return paintText(String(node), ink);
      if (!isParent(node)) return node;
      const { color } = StyleSheet.flatten([node.props.style]);
      return cloneElement(node, {}, paint(node.props.children, color === undefined ? ink : readInk(color, ink)));
    });
  return paint(children, link);
}
