import { createContext, useContext, type ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

/** The message that was held down: its menu lies in front, so an edge says which one it is about. */
export const HeldRowId = createContext<string | null>(null);

const IsHeld = createContext(false);

export const HoldableRow = ({ id, children }: { readonly id: string; readonly children: ReactNode }) => (
  <IsHeld value={useContext(HeldRowId) === id}>{children}</IsHeld>
);

interface HeldMarkProps {
  /** Of a bubble in pieces only the first has an upper edge and only the last a lower one. */
  readonly first?: boolean;
  readonly last?: boolean;
  /** The corner that points at who speaks. */
  readonly corner: 'left' | 'right';
}

/** Lies over a bubble and takes no room of it. */
export function HeldMark({ first = true, last = true, corner }: HeldMarkProps) {
  const styles = useStyles();
  if (!useContext(IsHeld)) return null;
  return <View style={[styles.edge, first && styles.first, last && styles.last, last && styles[corner]]} />;
}

const useStyles = makeStyles(({ colors, radius }) => ({
  edge: { position: 'absolute', inset: 0, borderColor: colors.accent, borderLeftWidth: 1.5, borderRightWidth: 1.5, pointerEvents: 'none' },
  first: { borderTopWidth: 1.5, borderTopLeftRadius: radius.bubble, borderTopRightRadius: radius.bubble },
  last: { borderBottomWidth: 1.5, borderBottomLeftRadius: radius.bubble, borderBottomRightRadius: radius.bubble },
  left: { borderBottomLeftRadius: 5 },
  right: { borderBottomRightRadius: 5 },
}));
