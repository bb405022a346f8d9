import { iconShapes, type IconProps } from './icon-shapes';

const firm = { flexShrink: 0 };

/** The browser draws it by itself, which costs a list full of icons a fraction of what the library takes. */
export function Icon({ name, size = 20, color }: IconProps) {
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" aria-hidden style={firm}>
      <path d={iconShapes[name]} fill="none" stroke={color} strokeWidth={1.8} strokeLinecap="round" strokeLinejoin="round" />
    </svg>
  );
}
