import type { ReactNode } from 'react';
import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';

/** Rows that belong together. */
export function RowGroup({ children, style }: { readonly children: ReactNode; readonly style?: StyleProp<ViewStyle> }) {
  const styles = useStyles();
  return <View style={[styles.group, style]}>{children}</View>;
}

const useStyles = makeStyles(({ panel }) => ({
  group: { ...panel, overflow: 'hidden' },
}));
