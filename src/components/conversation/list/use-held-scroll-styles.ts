import { makeStyles } from '../../../theme/make-styles';

export const useHeldScrollStyles = makeStyles(({ spacing }) => ({
  view: { flex: 1 },
  content: { paddingTop: 14, paddingHorizontal: spacing.md },
}));
