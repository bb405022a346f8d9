import { makeStyles } from '../../theme/make-styles';

/** What the rooms of the page have in common. */
export const useTabStyles = makeStyles(({ panel, spacing }) => ({
  scroll: { flex: 1 },
  content: { gap: spacing.lg, padding: spacing.lg, paddingBottom: spacing.xxl },
  block: { gap: spacing.xs },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.sm },
  panel: { ...panel, gap: spacing.xs, paddingHorizontal: spacing.lg, paddingVertical: spacing.md },
  name: { fontWeight: '600' },
}));
