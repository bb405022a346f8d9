import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button, type ButtonProps } from './Button';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';
import { Spinner } from './Spinner';
import { Text } from './Text';

export type ScreenStateProps =
  | { readonly kind: 'loading'; readonly title?: string }
  | {
      readonly kind: 'empty' | 'error';
      readonly title: string;
      readonly details?: string;
      readonly icon?: IconName;
      readonly action?: Pick<ButtonProps, 'label' | 'spoken' | 'onPress'>;
    }
  | { readonly kind: 'ready'; readonly children: ReactNode };

/** A body that has its data draws it; one that has not says why, in the middle, and offers the way on. */
export function ScreenState(props: ScreenStateProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (props.kind === 'ready') return props.children;
  if (props.kind === 'loading') {
    return (
      <View style={styles.state} aria-busy aria-label={props.title ?? '正在加载'}>
        <Spinner size="large" />
        {props.title !== undefined && <Text tone="quiet">{props.title}</Text>}
      </View>
    );
  }
  const error = props.kind === 'error';
  return (
    <View style={styles.state}>
      <View style={[styles.icon, error && styles.errorIcon]}>
        <Icon name={props.icon ?? (error ? 'alert-circle' : 'info')} size={26} color={error ? colors.danger : colors.accentBright} />
      </View>
      <Text variant="title" role="heading" style={styles.text}>
        {props.title}
      </Text>
      {props.details !== undefined && (
        <Text tone="quiet" style={styles.text}>
          {props.details}
        </Text>
      )}
      {props.action !== undefined && <Button kind="secondary" {...props.action} style={styles.action} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  state: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, padding: spacing.xxl },
  icon: {
    width: 56,
    height: 56,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  errorIcon: { backgroundColor: colors.dangerSoft },
  text: { textAlign: 'center', maxWidth: 300 },
  action: { marginTop: spacing.sm, minWidth: 140 },
}));
