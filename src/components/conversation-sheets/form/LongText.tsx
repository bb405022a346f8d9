import type { ComponentProps } from 'react';
import { textPieces } from '../../../../lib/text-pieces';
import { useGrowing } from '../../page-work/use-growing';
import { Text } from '../../ui/Text';

/** A text that may be as long as a book, and of letters that are hard to draw: it comes piece by piece. */
export function LongText({ children, ...text }: Omit<ComponentProps<typeof Text>, 'children'> & { readonly children: string }) {
  const pieces = textPieces(children);
  return pieces.slice(0, useGrowing(pieces.length, 1)).map((piece, at) => (
    <Text key={at} {...text}>
      {piece}
    </Text>
  ));
}
