import { TabsLayout } from '../../src/components/shell/TabsLayout';

export default TabsLayout;
