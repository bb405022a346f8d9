import type { TextProps } from 'react-native';
import { FeedbackText } from '../ui/link-wave/FeedbackText';

/** A link within running text, as browsers know it: with a menu of its own, and for the keyboard too. */
export function LinkText({ address, ...text }: Pick<TextProps, 'style' | 'children'> & { readonly address: string }) {
  const anchor = { href: address, hrefAttrs: { target: 'blank', rel: 'noopener noreferrer' } };
  return <FeedbackText {...text} {...anchor} />;
}
