import type { TextStyle } from 'react-native';

export interface FitTextProps {
  readonly children: string;
  /** With its full size. The letters do not follow the system's. */
  readonly style: TextStyle & { readonly fontSize: number };
  /** The smallest part of that size. */
  readonly least: number;
}
