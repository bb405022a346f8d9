import { StatementScreen } from '../src/components/billing/StatementScreen';

export default StatementScreen;
