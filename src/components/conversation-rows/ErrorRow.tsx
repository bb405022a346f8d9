import { memo } from 'react';
import { View } from 'react-native';
import type { ErrorRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Chevron } from '../ui/Chevron';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { truncateText } from './formats';
import { ProblemCard } from './ProblemCard';
import { providerErrorPresentation } from './provider-error';
import { rowTexts as texts } from './texts';
import { useUnfolding } from './use-unfolding';

interface ErrorRowProps {
  readonly row: Row;
  readonly onRetry?: ((row: Row) => void) | undefined;
  readonly onRecharge?: (() => void) | undefined;
}

const heads = {
  credits_required: { title: '额度不足', tag: 'credits_required', tone: 'danger' },
  provider_quota: { title: '第三方模型额度受限', tag: 'provider_quota', tone: 'warn' },
  generic: { title: texts.runFailed, tag: 'error', tone: 'quiet' },
} as const;

/** A turn that failed, and the one thing that may help. */
export const ErrorRow = memo(function ErrorRow({ row, onRetry, onRecharge }: ErrorRowProps) {
  const styles = useStyles();
  const { cls, text, messageId, providerId, fennErrorType = 'provider_quota' } = row;
  const head = heads[cls];
  // Without a provider the platform's own credits may have nothing to do with it.
  const isProviders = cls === 'provider_quota' || (cls === 'credits_required' && messageId !== undefined && providerId === undefined);
  const presentation = isProviders ? providerErrorPresentation(fennErrorType, providerId) : undefined;
  return (
    <ProblemCard
      icon="alert-triangle"
      tone={head.tone}
      title={presentation?.title ?? head.title}
      tag={presentation === undefined ? head.tag : fennErrorType}
    >
      <Text variant="line" tone="quiet">
        {presentation?.body ?? truncateText(text)}
      </Text>
      {presentation !== undefined && <RawMessage id={row.id} text={text} />}
      {cls === 'credits_required' && presentation === undefined
        ? onRecharge !== undefined && <Button size="small" label={texts.recharge} onPress={onRecharge} style={styles.button} />
        : onRetry !== undefined && (
            <Button
              kind="danger"
              label={texts.retry}
              onPress={() => {
                onRetry(row);
              }}
              style={styles.button}
            />
          )}
    </ProblemCard>
  );
});

function RawMessage({ id, text }: { readonly id: string; readonly text: string }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const [open, toggle] = useUnfolding(id);
  return (
    <>
      <Pressable role="button" aria-expanded={open} onPress={toggle} style={styles.toggle}>
        <Chevron open={open} size={13} color={ink.faint} />
        <Text variant="line" tone="faint">
          {texts.rawMessage}
        </Text>
      </Pressable>
      {open && (
        <View style={styles.raw}>
          <Text variant="caption" tone="quiet" selectable style={styles.mono}>
            {truncateText(text)}
          </Text>
        </View>
      )}
    </>
  );
}

const useStyles = makeStyles(({ colors, radius, size, monoFont }) => ({
  button: { alignSelf: 'flex-start', minWidth: 96 },
  toggle: { alignSelf: 'flex-start', minHeight: size.touchMin, marginVertical: -8, flexDirection: 'row', alignItems: 'center', gap: 5 },
  raw: { padding: 10, borderRadius: radius.sm, backgroundColor: colors.bgBase },
  mono: { fontFamily: monoFont, lineHeight: 19 },
}));
