import { deviceCopy } from '../src/features/control-plane/core/copy/copy';
import { LaterPage } from '../src/components/shell/LaterPage';

export default function HeavyStatementScreen() {
  return <LaterPage title={deviceCopy().heavy.statement} />;
}
