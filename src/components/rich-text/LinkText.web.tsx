import { Text, type TextProps } from 'react-native';

/** A link within running text, as browsers know it: with a menu of its own, and for the keyboard too. */
export function LinkText({ address, ...text }: TextProps & { readonly address: string }) {
  const anchor = { href: address, hrefAttrs: { target: 'blank', rel: 'noopener noreferrer' } };
  return <Text {...text} {...anchor} />;
}
