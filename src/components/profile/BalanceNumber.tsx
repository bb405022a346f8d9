import { useState } from 'react';
import { View, type LayoutChangeEvent } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { fittedBalanceFontSize } from './fitted-balance-font-size';

/** One line that shrinks until it fits. Key it by its value, so that each number is measured from scratch. */
export function BalanceNumber({ value }: { readonly value: string }) {
  const styles = useStyles();
  const [available, setAvailable] = useState(0);
  const [natural, setNatural] = useState(0);
  const widthInto = (set: (width: number) => void) => (event: LayoutChangeEvent) => {
    set(event.nativeEvent.layout.width);
  };
  const fontSize = fittedBalanceFontSize(available, natural);
  return (
    <View style={styles.place} onLayout={widthInto(setAvailable)}>
      <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.01} style={[styles.number, { fontSize }]}>
        {value}
      </Text>
      <View aria-hidden style={styles.measure}>
        <Text numberOfLines={1} onLayout={widthInto(setNatural)} style={[styles.number, styles.natural]}>
          {value}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  place: { flexShrink: 1, minWidth: 0 },
  number: { fontWeight: '700', lineHeight: 42, fontVariant: ['tabular-nums'] },
  // Wide enough that nothing wraps; invisible and out of reach.
  measure: {
    position: 'absolute',
    width: 20_000,
    height: 0,
    overflow: 'hidden',
    opacity: 0,
    alignItems: 'flex-start',
    pointerEvents: 'none',
  },
  natural: { fontSize: 32 },
}));
