import { makeStyles } from '../../../theme/make-styles';

/** What all rows of a group have in common: their room, the line between them, and how a press and a row out of use look. */
export const useRowStyles = makeStyles(({ colors, spacing }) => ({
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm + 2,
  },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  pressed: { backgroundColor: colors.inputFill },
  disabled: { opacity: 0.45 },
}));
