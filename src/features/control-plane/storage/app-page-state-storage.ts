// The page on which the user left each mini app: one small file per app and owner, replaced in one step.
import type { Clock } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, isRecord, parseJson } from '../../../../lib/json';
import { loadStateFile, saveStateFile } from '../../../../lib/state-file';
import { readAppNavigation } from '../../../../shared/app-pages/app-navigation';
import type { Files } from '../../../platform/files/port';
import { appDataStorageKey, snapshotPageState } from './model/app-page-state';
import type { AppPageData } from './model/app-page-state';

interface PageStateDeps {
  readonly files: Files;
  readonly clock: Pick<Clock, 'wall'>;
}

/** What the page reports of itself; nothing in it is certain. */
interface ReportedPage {
  readonly path?: string;
  readonly pageState?: unknown;
  readonly navigation?: unknown;
}

export function createAppPageStateStorage({ files, clock }: PageStateDeps) {
  const directory = `${files.documentDirectory}app-state/`;
  const fileOf = (appId: string, owner: string) => `${directory}${appDataStorageKey(appId, owner)}.json`;

  return {
    /** Never fails: what is missing, damaged or another owner's reads as null. */
    async loadAppPageState(pluginId: string, owner: string): Promise<AppPageData | null> {
      if (owner === '') return null;
      try {
        await files.ready();
        return decodePage(parseJson(loadStateFile(files, fileOf(pluginId, owner))), pluginId, owner);
      } catch {
        return null;
      }
    },

    async saveAppPageState(
      pluginId: string,
      pageId: string,
      { path = '', pageState, navigation }: ReportedPage,
      owner: string,
      isCurrent: () => boolean = () => true,
    ): Promise<void> {
      if (owner === '') throw codedError('app_data_owner_required');
      if (!isCurrent()) return;
      const state = isRecord(pageState) ? snapshotPageState(pageState) : undefined;
      if (state === null) throw codedError('app_page_state_over_budget');
      const way = readAppNavigation(navigation, path || pageId);
      const data: AppPageData = {
        pageId,
        at: clock.wall(),
        ...(path === '' ? {} : { path }),
        ...(state === undefined ? {} : { pageState: state }),
        ...(way === undefined ? {} : { navigation: way }),
      };
      await files.ready();
      if (!isCurrent()) return;
      files.makeDirectory(directory);
      saveStateFile(files, fileOf(pluginId, owner), JSON.stringify({ version: 1, owner, pluginId, data }));
      await files.flushed();
    },
  };
}

function decodePage(record: unknown, pluginId: string, owner: string): AppPageData | null {
  if (!isRecord(record) || record['version'] !== 1 || record['owner'] !== owner || record['pluginId'] !== pluginId) return null;
  const data = fieldsOf(record['data']);
  const { pageId, at, path } = data;
  if (typeof pageId !== 'string' || pageId === '') return null;
  const hasPath = typeof path === 'string' && path !== '';
  const pageState = snapshotPageState(data['pageState']);
  const navigation = readAppNavigation(data['navigation'], hasPath ? path : pageId);
  return {
    pageId,
    at: typeof at === 'number' ? at : 0,
    ...(hasPath ? { path } : {}),
    ...(pageState === null ? {} : { pageState }),
    ...(navigation === undefined ? {} : { navigation }),
  };
}
