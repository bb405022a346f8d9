import { memo } from 'react';
import type { PermissionRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { CodeText } from '../../ui/CodeText';
import { Plate, EndTag } from '../RowPlates';
import { rowTexts as texts } from '../texts';

/** What was decided when a tool asked whether it may run. */
export const PermissionRow = memo(function PermissionRow({ row }: { readonly row: Row }) {
  const { ink } = useTheme();
  return (
    <Plate icon="lock" color={row.decision === 'deny' ? ink.danger : ink.ok} end={<EndTag>{texts.permission}</EndTag>}>
      <CodeText variant="line" numberOfLines={1} style={{ flex: 1 }}>
        {`${texts.decision[row.decision]} ${row.tool}`}
      </CodeText>
    </Plate>
  );
});
