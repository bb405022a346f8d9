import { useState } from 'react';
import { Text as NativeText, View, type StyleProp, type TextStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

interface FitTextProps {
  readonly children: string;
  /** With its size as a number; the letters do not follow the system's. */
  readonly style: TextStyle & { readonly fontSize: number };
  /** The smallest part of that size. */
  readonly least: number;
}

/** One line that is written as large as the place allows. Browsers cannot do this by themselves. */
export function FitText({ children, style, least }: FitTextProps) {
  const styles = useStyles();
  const [place, setPlace] = useState(0);
  const [length, setLength] = useState(0);
  const isMeasured = place > 0 && length > 0;
  const scale = isMeasured ? Math.max(least, Math.min(1, (place - 1) / length)) : 1;
  const letters: StyleProp<TextStyle> = [style, styles.line];
  return (
    <View
      style={styles.place}
      onLayout={({ nativeEvent }) => {
        setPlace(nativeEvent.layout.width);
      }}
    >
      <View aria-hidden style={styles.ruler}>
        <NativeText
          allowFontScaling={false}
          numberOfLines={1}
          style={letters}
          onLayout={({ nativeEvent }) => {
            setLength(nativeEvent.layout.width);
          }}
        >
          {children}
        </NativeText>
      </View>
      <NativeText
        allowFontScaling={false}
        numberOfLines={1}
        style={[letters, { fontSize: style.fontSize * scale }, !isMeasured && styles.unknown]}
      >
        {children}
      </NativeText>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  place: { alignSelf: 'stretch', overflow: 'hidden' },
  ruler: { position: 'absolute', width: 2000, flexDirection: 'row', opacity: 0, pointerEvents: 'none' },
  line: { textAlign: 'center' },
  unknown: { opacity: 0 },
}));
