import { useIsFocused } from 'expo-router';
import type { ReactNode } from 'react';
import { StyleSheet, type StyleProp, View, type ViewStyle } from 'react-native';
import { MOST_PAGE_WIDTH } from '../../ui/use-page-width';
import { outOfReach } from '../out-of-reach';
import { IsInFront } from './use-page-name';

interface PlaceProps {
  readonly isInFront: boolean;
  readonly style: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/** A page, or a mini app above the pages. They lie one above the other: for a screen reader and the Tab key only the one in front is there. */
export function Place({ isInFront, style, children }: PlaceProps) {
  return (
    <View role="main" tabIndex={-1} {...outOfReach(!isInFront)} style={style}>
      <IsInFront value={isInFront}>{children}</IsInFront>
    </View>
  );
}

export const Page = ({ children }: Pick<PlaceProps, 'children'>) => (
  <Place isInFront={useIsFocused()} style={styles.page}>
    {children}
  </Place>
);

const styles = StyleSheet.create({ page: { flex: 1, width: '100%', maxWidth: MOST_PAGE_WIDTH, alignSelf: 'center' } });
