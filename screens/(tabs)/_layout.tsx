export { TabsLayout as default } from '../../src/components/shell/TabsLayout';
