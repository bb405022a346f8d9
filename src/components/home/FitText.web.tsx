import { useLayoutEffect, useRef } from 'react';
import { Text, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import type { FitTextProps } from './fit-text-props';

/** One line, written as large as its place allows, from the first frame on. Letters do not shrink evenly, so each size is tried. */
export function FitText({ children, style, least }: FitTextProps) {
  const styles = useStyles();
  const text = useRef<Text>(null);
  const full = style.fontSize;
  useLayoutEffect(() => {
    const line = text.current as unknown as HTMLElement;
    const fit = () => {
      for (let size = full; ; size = Math.max(full * least, size * Math.min(0.98, line.clientWidth / line.scrollWidth))) {
        line.style.fontSize = `${size}px`;
        if (size <= full * least || line.scrollWidth <= line.clientWidth) return;
      }
    };
    fit();
    const places = new ResizeObserver(fit);
    places.observe(line);
    return () => {
      places.disconnect();
    };
  }, [children, full, least]);
  return (
    <View style={styles.place}>
      <Text ref={text} numberOfLines={1} style={[style, styles.line]}>
        {children}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  place: { alignSelf: 'stretch' },
  line: { textAlign: 'center' },
}));
