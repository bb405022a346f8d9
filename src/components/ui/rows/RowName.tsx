import type { ComponentProps } from 'react';
import { Text } from '../Text';
import { useIsRoomy } from '../use-is-roomy';

/** What tells a row from the others. With large letters one line would end before that. */
export const RowName = (props: ComponentProps<typeof Text>) => <Text {...props} numberOfLines={useIsRoomy() ? 1 : 2} />;
