import type { TextProps } from 'react-native';
import { links } from '../../platform/links';
import { FeedbackText } from '../ui/link-wave/FeedbackText';

/** A link within running text. */
export function LinkText({ address, ...text }: Pick<TextProps, 'style' | 'children'> & { readonly address: string }) {
  return <FeedbackText {...text} role="link" onPress={() => void links.open(address).catch(() => undefined)} />;
}
