import { Text, type TextProps } from 'react-native';
import { links } from '../../platform/links';

/** A link within running text. */
export function LinkText({ address, ...text }: TextProps & { readonly address: string }) {
  return <Text {...text} role="link" onPress={() => void links.open(address).catch(() => undefined)} />;
}
