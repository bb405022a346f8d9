import { useContext, useState } from 'react';
import { View } from 'react-native';
import type { ToolGroupItem } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { useGrowing } from '../../page-work/use-growing';
import { CodeText } from '../../ui/CodeText';
import { Fold } from '../../ui/Fold';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { formatDurationMs, truncateText } from '../formats';
import { Mono } from '../Mono';
import { PictureGrid } from '../PictureGrid';
import { rowTexts as texts } from '../texts';
import { useNow } from '../use-now';
import { UnfoldingRows } from '../use-unfolding';
import { ChangeBadge } from './ChangeBadge';
import { changeTotals, toolResultSummary } from './tool-group';
import { ToolGlyph } from './ToolGlyph';

const AT_ONCE = 100;

/** Every step of a run, oldest first. One result is open at a time. */
export function WorkSteps({ items }: { readonly items: readonly ToolGroupItem[] }) {
  const styles = useStyles();
  const { hold } = useContext(UnfoldingRows);
  const [open, setOpen] = useState<number | null>(null);
  const now = useNow(items.some(({ status, startedAt }) => status === 'running' && startedAt !== undefined));
  return (
    <View style={styles.steps}>
      {items.slice(0, useGrowing(items.length, AT_ONCE)).map((item, index) => (
        <Step
          key={index}
          item={item}
          now={now}
          open={open === index}
          onPress={() => {
            hold(() => {
              setOpen(open === index ? null : index);
            });
          }}
        />
      ))}
      {items
        .filter(({ images = [] }) => images.length > 0)
        .map(({ title, images = [], imageError }, index) => (
          <View key={index} style={styles.images}>
            <CodeText variant="caption" tone="faint" numberOfLines={1}>
              {title}
            </CodeText>
            {imageError !== undefined && (
              <Text variant="caption" tone="danger" selectable>
                {truncateText(imageError)}
              </Text>
            )}
            <PictureGrid images={images} />
          </View>
        ))}
    </View>
  );
}

interface StepProps {
  readonly item: ToolGroupItem;
  readonly now: number;
  readonly open: boolean;
  readonly onPress: () => void;
}

function Step({ item, now, open, onPress }: StepProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const { title, icon, status, durationMs, startedAt, fileChanges, result = '' } = item;
  const elapsed = durationMs ?? (status === 'running' && startedAt !== undefined ? Math.max(0, now - startedAt) : undefined);
  const line = (
    <>
      <ToolGlyph icon={icon} size={14} color={ink.faint} />
      <View style={styles.words}>
        <CodeText variant="line" tone="quiet" numberOfLines={1}>
          {title}
        </CodeText>
        {result !== '' && (
          <CodeText variant="caption" tone="faint" numberOfLines={1}>
            {toolResultSummary(result)}
          </CodeText>
        )}
      </View>
      {elapsed !== undefined && <Mono>{formatDurationMs(elapsed)}</Mono>}
      <ChangeBadge totals={changeTotals(fileChanges)} />
    </>
  );
  if (result === '') return <View style={styles.step}>{line}</View>;
  return (
    <>
      <Pressable
        role="button"
        aria-label={texts.showResult(title, status === 'error')}
        aria-expanded={open}
        onPress={onPress}
        style={[styles.step, styles.tappable]}
      >
        {line}
        <Icon name={open ? 'chevron-up' : 'chevron-down'} size={14} color={ink.faint} />
      </Pressable>
      <Fold open={open}>
        <View style={styles.result}>
          <CodeText variant="caption" selectable style={styles.mono}>
            {truncateText(result)}
          </CodeText>
        </View>
      </Fold>
    </>
  );
}

const useStyles = makeStyles(({ colors, radius, spacing, monoFont }) => ({
  steps: {
    marginLeft: 20,
    marginRight: 14,
    paddingLeft: 15,
    paddingBottom: spacing.xs,
    borderLeftWidth: 1,
    borderLeftColor: colors.hairlineStrong,
  },
  step: { minHeight: 34, flexDirection: 'row', alignItems: 'center', gap: 9 },
  tappable: { minHeight: 48 },
  words: { flex: 1, minWidth: 0 },
  result: { marginLeft: 23, marginBottom: spacing.sm, padding: 10, borderRadius: radius.sm, backgroundColor: colors.bgPanel },
  mono: { fontFamily: monoFont, lineHeight: 19 },
  images: { gap: spacing.xs, paddingVertical: spacing.xs },
}));
