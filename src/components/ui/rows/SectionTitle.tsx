import { makeStyles } from '../../../theme/make-styles';
import { Text } from '../Text';

export function SectionTitle({ title }: { readonly title: string }) {
  const styles = useStyles();
  return (
    <Text variant="label" tone="faint" role="heading" aria-level={2} style={styles.title}>
      {title}
    </Text>
  );
}

const useStyles = makeStyles(({ spacing }) => ({ title: { marginTop: spacing.xl, marginBottom: spacing.xxs } }));
