import { memo } from 'react';
import type { QuestionRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { Text } from '../../ui/Text';
import { Plate, EndTag } from '../RowPlates';
import { rowTexts as texts } from '../texts';

/** How a question of the assistant ended. */
export const QuestionRow = memo(function QuestionRow({ row }: { readonly row: Row }) {
  const { colors } = useTheme();
  const { outcome = 'answered', answered, answerPreview, question } = row;
  const end = outcome === 'answered' && !answered ? 'skipped' : outcome;
  return (
    <Plate icon="help-circle" color={colors.accentBright} end={<EndTag>{texts.question}</EndTag>}>
      <Text variant="line" style={{ flex: 1, minWidth: 0 }}>
        {`${texts.outcome[end]} · ${answerPreview ?? question}`}
      </Text>
    </Plate>
  );
});
