import type { LinkTouch } from './port';

/** Beside the link's own click, so that its menu and its keys stay what they are. What begins to scroll is cancelled by the browser. */
export const linkTouch: LinkTouch = ({ onIn, onOut, onPress }) => ({ onPointerDown: onIn, onPointerCancel: onOut, onPress });
