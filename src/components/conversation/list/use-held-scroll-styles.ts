import { makeStyles } from '../../../theme/make-styles';

export const useHeldScrollStyles = makeStyles(({ spacing, size }) => ({
  view: { flex: 1 },
  content: { paddingTop: 2, paddingHorizontal: spacing.md },
  above: { minHeight: size.touchMin, alignItems: 'center', justifyContent: 'center' },
}));
