import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { parseAppDeepLink } from '../../../shared/app-links/app-deep-link';
import { makeStyles } from '../../theme/make-styles';
import { MobileAppLink } from '../mini-apps/MobileAppLink';
import { LinkText } from './LinkText';
import { MathView, standsInText } from './MathView';
import type { Inline } from './parse-markdown';
import { pictureName } from './picture-name';
import { realHost } from './real-host';

/** Nothing else is handed to the phone: any other link looks the same and does nothing. */
const OPENABLE = /^(?:https?:\/\/|mailto:|tel:)/i;

/** What stands within a paragraph, a heading or a cell. The text around it decides size and colour. */
export function InlineText({ content }: { readonly content: readonly Inline[] }): ReactNode {
  return drawInline(content, useStyles());
}

/** As plain texts within texts, so that a link can colour its own letters. */
function drawInline(content: readonly Inline[], styles: ReturnType<typeof useStyles>): ReactNode[] {
  return content.map((piece, index) => {
    if (typeof piece === 'string') return piece;
    if (piece.kind === 'picture') return pictureName(piece);
    // In a table, a heading or a link there is no line of its own for one that needs it.
    if (piece.kind === 'formula') return standsInText(piece.text) ? <MathView key={index} text={piece.text} /> : piece.text;
    const inside =
      piece.kind === 'code'
        ? piece.text
        : drawInline(piece.content.length > 0 || piece.kind !== 'link' ? piece.content : unnamed(piece.address), styles);
    if (piece.kind === 'link' && OPENABLE.test(piece.address)) {
      const host = realHost(piece.address, piece.content);
      return (
        <LinkText key={index} address={piece.address} style={styles.link}>
          {inside}
          {host !== undefined && ` (${host})`}
        </LinkText>
      );
    }
    const app = piece.kind === 'link' ? parseAppDeepLink(piece.address) : null;
    if (app !== null)
      return (
        <MobileAppLink key={index} id={app.appId} href={app.href}>
          {inside}
        </MobileAppLink>
      );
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
