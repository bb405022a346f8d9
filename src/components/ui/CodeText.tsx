import type { ComponentProps } from 'react';
import { asWritten } from '../../../lib/as-written';
import { Text } from './Text';

/** For whatever runs or opens, as it will be taken: commands, paths, addresses, names of files. */
export const CodeText = ({ children, ...text }: Omit<ComponentProps<typeof Text>, 'children'> & { readonly children: string }) => (
  <Text {...text}>{asWritten(children)}</Text>
);
