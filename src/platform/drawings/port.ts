import type { ReactNode } from 'react';

export interface DrawingProps {
  /** A formula in TeX, within a line or on its own; a diagram in Mermaid's language. */
  readonly kind: 'formula' | 'display' | 'diagram';
  readonly source: string;
  /** Of the letters of a formula. A diagram has its own colours, made for dark ground. */
  readonly color: string;
  /** Stands there while it is drawn for the first time, and where nobody can draw it now. Default: an empty place. */
  readonly until?: ReactNode;
}

/**
 * What a text says in a language for drawings, as wide as the place where it stands. It loads nothing from anywhere, takes no touches,
 * and comes back at the height that it had. What cannot be drawn takes no room.
 */
export type Drawing = (props: DrawingProps) => ReactNode;

/** A diagram will soon be wanted. Who draws them is large, and takes a while to come. */
export type PrepareDiagrams = () => void;

/** Whether a short formula can stand among the words of its sentence; else it has a line of its own. */
export type FormulasStandInText = boolean;

/** How high it stands before it was ever drawn. */
export const FIRST_HEIGHT = { formula: 24, display: 64, diagram: 120 } as const;

/** In points, as the text around it. */
export const FORMULA_SIZE = 15;

/** Diagrams are made for it, in both palettes. */
export const DIAGRAM_GROUND = '#13131B';
