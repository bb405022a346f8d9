import type { ReactNode } from 'react';
import { makeStyles } from '../../theme/make-styles';
import { Card } from '../ui/rows/Card';
import { Text } from '../ui/Text';

interface PanelProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** One subject of the diagnostics. */
export function Panel({ title, children }: PanelProps) {
  const styles = useStyles();
  return (
    <Card label={title} style={styles.panel}>
      <Text variant="label" role="heading">
        {title}
      </Text>
      {children}
    </Card>
  );
}

const useStyles = makeStyles(({ spacing }) => ({ panel: { gap: spacing.sm } }));
