import { StyleSheet, View } from 'react-native';
import { useLasting } from '../page-work/use-lasting';
import { keepFocus } from '../ui/touch/keep-focus';

/** The second half of a double tap comes sooner. */
const DOUBLE_TAP_MS = 300;

/** Lies over what has just come in front: a tap so soon was meant for what lay there before. The last part of a modal, or of a page. */
export function TapGuard() {
  const isDone = useLasting(true, DOUBLE_TAP_MS, false);
  return !isDone && <View {...keepFocus} collapsable={false} style={StyleSheet.absoluteFill} />;
}
