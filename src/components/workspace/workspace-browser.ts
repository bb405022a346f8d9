// Looks through the computer's directories and chooses the one that new sessions work in. Answers may come late and in any order:
// only that to the newest question is shown.
//
// It belongs to one account and one computer; `end` drops what is still on its way.
import { isAbort } from '../../../lib/coded-error';
import { withoutEnd } from '../../../lib/cut-text';
import { createListeners } from '../../../lib/listeners';
import { failureText } from '../../features/control-plane/core/failure-text';
import type { RuntimeState } from '../../features/control-plane/runtime/published-state';
import { workspaceTexts as texts } from './texts';

type DirectoryListing = Awaited<ReturnType<RuntimeState['listWorkspaceDirectories']>>;

export interface BrowserState {
  /** The directory that was listed last. */
  readonly listing: DirectoryListing | null;
  readonly loading: boolean;
  readonly switching: boolean;
  readonly creating: boolean;
  readonly error: string | null;
  readonly notice: string | null;
  /** Whether directories are shown to choose from. */
  readonly browsing: boolean;
  /** The name of the folder that is about to be made; null while none is. */
  readonly folderName: string | null;
}

const atRest: BrowserState = {
  listing: null,
  loading: false,
  switching: false,
  creating: false,
  error: null,
  notice: null,
  browsing: false,
  folderName: null,
};

type Workspaces = Pick<
  RuntimeState,
  | 'connectionState'
  | 'currentWorkspacePath'
  | 'runtimeConfig'
  | 'loadWorkspaceView'
  | 'listWorkspaceDirectories'
  | 'selectWorkspaceDirectory'
  | 'createWorkspaceDirectory'
>;

export const currentPathOf = ({ currentWorkspacePath, runtimeConfig }: Pick<Workspaces, 'currentWorkspacePath' | 'runtimeConfig'>) =>
  currentWorkspacePath || runtimeConfig.workspacePath;

export type WorkspaceBrowser = ReturnType<typeof createWorkspaceBrowser>;

export function createWorkspaceBrowser(read: () => Workspaces) {
  let state = atRest;
  let ended = false;
  /** Counts what was asked for to be shown, and what the user did to the new folder's form. */
  let [reads, formRevision] = [0, 0];
  const changed = createListeners<void>();
  const set = (change: Partial<BrowserState>) => {
    if (ended) return;
    state = { ...state, ...change };
    changed.tell();
  };
  const tell = (error: unknown) => {
    if (!isAbort(error)) set({ error: failureText(error, texts.failed) });
  };
  const isConnected = () => read().connectionState === 'connected';
  const mutationActive = () => state.switching || state.creating;

  /** Shows that something is read until `work` is done, or until something else is asked for. */
  const reading = async (work: (isLatest: () => boolean) => Promise<void>): Promise<boolean> => {
    if (ended) return false;
    const own = ++reads;
    const isLatest = () => !ended && own === reads;
    set({ loading: true, error: null });
    try {
      await work(isLatest);
      return isLatest();
    } catch (error) {
      if (isLatest()) tell(error);
      return false;
    } finally {
      if (isLatest()) set({ loading: false });
    }
  };
  const list = async (path: string, isLatest: () => boolean) => {
    const listing = await read().listWorkspaceDirectories(path);
    if (isLatest()) set({ listing });
  };
  const loadDirectory = (path: string) => reading((isLatest) => list(path, isLatest));
  const loadCurrent = () => {
    const path = currentPathOf(read());
    if (path !== '') void loadDirectory(path);
  };

  const switchWorkspace = async (path: string): Promise<boolean> => {
    if (!isConnected() || mutationActive()) return false;
    reads++;
    set({ switching: true, loading: false, error: null });
    try {
      const { current } = await read().selectWorkspaceDirectory(path);
      set({ notice: texts.switched(current) });
      await loadDirectory(current);
      return !ended;
    } catch (error) {
      tell(error);
      return false;
    } finally {
      set({ switching: false });
    }
  };

  return {
    current: () => state,
    subscribe: (listener: () => void) => changed.add(listener),
    end() {
      ended = true;
    },

    /** Asks the computer which workspace it works in, and what lies there. */
    refresh: () =>
      reading(async (isLatest) => {
        await read().loadWorkspaceView();
        const path = currentPathOf(read());
        if (path !== '' && isLatest()) await list(path, isLatest);
      }),
    loadDirectory,
    switchWorkspace,

    openBrowser() {
      set({ browsing: true, notice: null });
      loadCurrent();
    },
    cancelBrowser() {
      set({ browsing: false, error: null });
      loadCurrent();
    },
    async confirmBrowser(): Promise<void> {
      if (state.listing !== null && (await switchWorkspace(state.listing.path))) set({ browsing: false });
    },

    /** Null puts the form away. */
    editFolderName(folderName: string | null) {
      formRevision++;
      set({ folderName, ...(folderName === null ? { error: null } : {}) });
    },
    async createFolder(): Promise<void> {
      const { listing } = state;
      const name = state.folderName?.trim() ?? '';
      if (name === '' || listing === null || !isConnected() || mutationActive()) return;
      const [edit, lastRead] = [formRevision, reads];
      set({ creating: true, error: null });
      try {
        await read().createWorkspaceDirectory(`${withoutEnd(listing.path, '/\\')}/${name}`);
        if (formRevision === edit) set({ folderName: null });
        if (reads === lastRead) await loadDirectory(listing.path);
        set({ notice: texts.created(name) });
      } catch (error) {
        if (formRevision === edit) tell(error);
      } finally {
        set({ creating: false });
      }
    },
  };
}
