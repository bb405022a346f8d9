import { StyleSheet, Text, type TextProps } from 'react-native';

/** Words for a screen reader alone: what the place of something, its colour or a sign tells the eye. */
export const Spoken = ({ role, children }: Pick<TextProps, 'role' | 'children'>) => (
  <Text role={role} aria-level={role === 'heading' ? 2 : undefined} numberOfLines={1} style={styles.unseen}>
    {children}
  </Text>
);

const styles = StyleSheet.create({
  // Whatever is transparent as a whole a phone takes for absent.
  unseen: { position: 'absolute', width: 1, height: 1, overflow: 'hidden', fontSize: 1, color: 'transparent', userSelect: 'none' },
});
