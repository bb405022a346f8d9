import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { asWritten, asWrittenWithin, isTurned } from '../../../lib/as-written';
import { breakable } from '../../../lib/breakable';
import { parseAppDeepLink } from '../../../shared/app-links/app-deep-link';
import { makeStyles } from '../../theme/make-styles';
import { MobileAppLink } from '../mini-apps/MobileAppLink';
import { LinkText } from './LinkText';
import { MathView, standsInText } from './MathView';
import { otherPlace } from './other-place';
import type { Inline } from './parse-markdown';
import { pictureName } from './picture-name';
import { wordsOf } from './words-of';

/** Nothing else is handed to the phone: any other link looks the same and does nothing. */
const OPENABLE = /^(?:https?:\/\/|mailto:|tel:)/i;

/** One that is written out, as the words of a link. */
const ADDRESS = /^https?:\/\//i;

/** What stands within a paragraph, a heading or a cell. The text around it decides size and colour. */
export function InlineText({ content }: { readonly content: readonly Inline[] }): ReactNode {
  const styles = useStyles();
  return drawInline(content, { styles, codeOf: isTurned(wordsOf(content)) ? asWrittenWithin : asWritten });
}

interface Look {
  readonly styles: ReturnType<typeof useStyles>;
  /** How code and addresses stand among these words. */
  readonly codeOf: (text: string) => string;
}

/** As plain texts within texts, so that a link can colour its own letters. */
function drawInline(content: readonly Inline[], look: Look): ReactNode[] {
  const { styles, codeOf } = look;
  return content.map((piece, index) => {
    if (typeof piece === 'string') return breakable(ADDRESS.test(piece) ? codeOf(piece) : piece);
    if (piece.kind === 'picture') return pictureName(piece);
    // In a table, a heading or a link there is no line of its own for one that needs it.
    if (piece.kind === 'formula') return standsInText(piece.text) ? <MathView key={index} text={piece.text} /> : piece.text;
    const inside =
      piece.kind === 'code'
        ? breakable(codeOf(piece.text))
        : drawInline(piece.content.length > 0 || piece.kind !== 'link' ? piece.content : unnamed(piece.address), look);
    const app = piece.kind === 'link' ? parseAppDeepLink(piece.address) : null;
    if (piece.kind === 'link' && (app !== null || OPENABLE.test(piece.address))) {
      const place = otherPlace(piece.address, wordsOf(piece.content));
      const after = place === undefined ? null : ` (${place})`;
      return app === null ? (
        <LinkText key={index} address={piece.address} style={styles.link}>
          {inside}
          {after}
        </LinkText>
      ) : (
        <MobileAppLink key={index} id={app.appId} href={app.href}>
          {inside}
          {after}
        </MobileAppLink>
      );
    }
    return (
      <Text key={index} style={styles[piece.kind]}>
        {inside}
      </Text>
    );
  });
}

/** A link to an app goes by the app's id. */
const unnamed = (address: string): readonly Inline[] => [parseAppDeepLink(address)?.appId ?? ''];

const useStyles = makeStyles(({ colors, fontSize, monoFont }) => ({
  strong: { fontWeight: '700' },
  emphasis: { fontStyle: 'italic' },
  struck: { textDecorationLine: 'line-through' },
  link: { color: colors.accentBright, textDecorationLine: 'underline' },
  code: {
    fontFamily: monoFont,
    fontSize: fontSize.md,
    backgroundColor: colors.bgBase,
    borderRadius: 6,
    paddingHorizontal: 5,
    paddingVertical: 1,
  },
}));
