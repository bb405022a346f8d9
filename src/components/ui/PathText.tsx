import type { ComponentProps } from 'react';
import { Platform } from 'react-native';
import { asWritten, asWrittenWithin } from '../../../lib/as-written';
import { makeStyles } from '../../theme/make-styles';
import { Text } from './Text';

interface PathTextProps extends Pick<ComponentProps<typeof Text>, 'variant' | 'tone' | 'style'> {
  readonly path: string;
}

/** Browsers cut a text at its end; in one that runs to the left that is where the path begins. */
const fromTheRight = Platform.OS === 'web';

/** A path on one line. A long one loses its beginning: people know the end. */
export function PathText({ path, style, ...text }: PathTextProps) {
  const styles = useStyles();
  return (
    <Text {...text} numberOfLines={1} ellipsizeMode="head" style={[style, fromTheRight && styles.turned]}>
      {fromTheRight ? asWrittenWithin(path) : asWritten(path)}
    </Text>
  );
}

const useStyles = makeStyles(() => ({ turned: { writingDirection: 'rtl', textAlign: 'left' } }));
