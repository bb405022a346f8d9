import { useState } from 'react';
import { Text, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import type { FitTextProps } from './fit-text-props';

/** One line, written as large as its place allows. Letters do not shrink evenly, so each size is tried. */
export function FitText({ children, style, least }: FitTextProps) {
  const styles = useStyles();
  const [place, setPlace] = useState(0);
  /** How long the text is at this size; 0 while that is being measured. */
  const [line, setLine] = useState({ fontSize: style.fontSize, length: 0 });
  const smallest = style.fontSize * least;
  const { fontSize, length } = line;
  if (length > place && fontSize > smallest)
    setLine({ fontSize: Math.max(smallest, fontSize * Math.min(0.98, place / length)), length: 0 });
  const letters = [style, styles.line, { fontSize }];
  const shared = { allowFontScaling: false, numberOfLines: 1, children };
  return (
    <View
      style={styles.place}
      onLayout={({ nativeEvent }) => {
        setPlace(nativeEvent.layout.width);
        setLine({ fontSize: style.fontSize, length: 0 });
      }}
    >
      {place > 0 && length === 0 && (
        <View key={`${place} ${fontSize}`} aria-hidden style={styles.ruler}>
          <Text
            {...shared}
            style={letters}
            onLayout={({ nativeEvent }) => {
              setLine({ fontSize, length: nativeEvent.layout.width });
            }}
          />
        </View>
      )}
      <Text {...shared} style={[letters, length === 0 && styles.unknown]} />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  place: { alignSelf: 'stretch', overflow: 'hidden' },
  ruler: { position: 'absolute', width: 2000, flexDirection: 'row', opacity: 0, pointerEvents: 'none' },
  line: { textAlign: 'center' },
  unknown: { opacity: 0 },
}));
