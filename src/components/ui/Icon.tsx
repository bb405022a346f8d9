import type { ViewStyle } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { iconShapes, type IconProps } from './icon-shapes';

const firm: ViewStyle = { flexShrink: 0 };

/** A line icon. It says nothing to a screen reader: what it stands for is written beside it or is its button's label. */
export function Icon({ name, size = 20, color }: IconProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" aria-hidden style={[firm]}>
      <Path d={iconShapes[name]} fill="none" stroke={color} strokeWidth={1.8} strokeLinecap="round" strokeLinejoin="round" />
    </Svg>
  );
}
