import { WorkspaceScreen } from '../src/components/workspace/WorkspaceScreen';

export default WorkspaceScreen;
