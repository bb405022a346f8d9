import { makeStyles } from '../../theme/make-styles';
import { Text, type TextTone } from '../ui/Text';

interface MonoProps {
  readonly tone?: TextTone;
  readonly tiny?: boolean;
  readonly children: string;
}

/** Counts and durations: figures of one width, which never shrink beside a long text. */
export function Mono({ tone = 'faint', tiny = false, children }: MonoProps) {
  return (
    <Text variant={tiny ? 'tiny' : 'caption'} tone={tone} numberOfLines={1} style={useStyles().mono}>
      {children}
    </Text>
  );
}

const useStyles = makeStyles(({ monoFont }) => ({ mono: { flexShrink: 0, fontFamily: monoFont, letterSpacing: -0.2 } }));
