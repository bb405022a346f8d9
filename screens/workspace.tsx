export { WorkspacePage as default } from '../src/components/workspace/WorkspacePage';
