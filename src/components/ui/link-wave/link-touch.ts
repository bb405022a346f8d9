import type { LinkTouch } from './port';

export const linkTouch: LinkTouch = ({ onIn, onOut, onPress }) => ({
  onPressIn: onIn,
  onPressOut: onOut,
  onPress,
});
