import { memo } from 'react';
import type { FallbackRow as Row } from '../../features/control-plane/sessions/model/rows/chat-row';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { truncateText } from './formats';
import { ProblemCard } from './ProblemCard';
import { rowTexts as texts } from './texts';

const TERMINAL = 'terminal:';

/** A run that ended in an error, or content that this app does not know. */
export const FallbackRow = memo(function FallbackRow({ row }: { readonly row: Row }) {
  const styles = useStyles();
  const { rawType, text } = row;
  if (rawType.startsWith(TERMINAL)) {
    return (
      <ProblemCard icon="alert-triangle" tone="danger" title={texts.runFailed} tag={rawType.slice(TERMINAL.length)}>
        {text !== '' && <Text variant="line">{truncateText(text)}</Text>}
      </ProblemCard>
    );
  }
  return (
    <ProblemCard icon="alert-circle" tone="faint" title={texts.unsupported} tag={rawType} alert={false}>
      {text !== '' && (
        <Text variant="caption" tone="faint" style={styles.mono}>
          {truncateText(text)}
        </Text>
      )}
    </ProblemCard>
  );
});

const useStyles = makeStyles(({ monoFont }) => ({ mono: { fontFamily: monoFont } }));
