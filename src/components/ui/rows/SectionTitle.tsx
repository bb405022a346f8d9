import { makeStyles } from '../../../theme/make-styles';
import { Text } from '../Text';

/** Browsers know headings of several ranks. */
const belowTitle = { 'aria-level': 2 };

export function SectionTitle({ title }: { readonly title: string }) {
  const styles = useStyles();
  return (
    <Text variant="label" tone="faint" role="heading" {...belowTitle} style={styles.title}>
      {title}
    </Text>
  );
}

const useStyles = makeStyles(({ spacing }) => ({ title: { marginTop: spacing.xl, marginBottom: spacing.xxs } }));
