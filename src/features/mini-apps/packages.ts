// The pages of mini apps on the phone. Each package has a directory of its own and counts once its record lies there, which is
// written last: whenever the process ends, it is there whole or not at all, and until then the one before it is.
import { messageOf } from '../../../lib/coded-error';
import { fieldsOf, isText, listOf, type Optional, parseJson, present, textOr } from '../../../lib/json';
import { lastingRead } from '../../../lib/lasting-read';
import { sameFact } from '../../../lib/same-fact';
import { saveStateFile } from '../../../lib/state-file';
import { placeOf } from '../../platform/files/place-of';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { unpacking } from './later-scripts';
import {
  appFolder,
  isNewer,
  remotePackageChanged,
  installDirName,
  type PackageRecord,
  readPackageRecord,
  RECORD_FILE,
} from './model/package-record';

export interface InstalledPackage {
  readonly record: PackageRecord;
  /** Ends in "/". */
  readonly directory: string;
}

interface Packages {
  /** The newest package of every app. */
  installedList(): Promise<readonly InstalledPackage[]>;
  /** The app's newest package. */
  find(appId: string): Promise<InstalledPackage | null>;
  /**
   * Takes the package that the computer names, and what it says of the app. `app` has to come from a sealed list. The package before it
   * stays as long as the running page is made of it.
   */
  installExtPackage(app: ExtItem, isInUse?: () => boolean): Promise<InstalledPackage>;
  /** There is something else to say of the app than when its package was taken. */
  amend(appId: string, changes: Optional<PackageRecord>): Promise<void>;
}

const FETCH_MS = 35_000;

export function createPackages({ deps, domains, clock, signal, submit }: Core, ask: Ask<'computer'>): Packages {
  const { files, takeTurn } = deps.platform;
  const root = `${files.documentDirectory}apps/`;
  /** Waits until everything is on disk that this page of the browser, or another one, has installed. */
  const settled = () => files.flushed().catch(() => undefined);
  const directoryOf = (appId: string) => `${placeOf(root, appFolder(appId))}/`;

  /** All complete packages of an app. */
  const packagesOf = (appId: string): readonly InstalledPackage[] => {
    const above = directoryOf(appId);
    if (files.info(above) === null) return [];
    return files.list(above).flatMap((name) => {
      const directory = `${above}${name}/`;
      const place = directory + RECORD_FILE;
      const record = files.info(place) === null ? null : readPackageRecord(files.readText(place), appId);
      return record === null ? [] : [{ record, directory }];
    });
  };
  const newestOf = (appId: string) =>
    packagesOf(appId).reduce<InstalledPackage | null>(
      (best, one) => (best === null || isNewer(one.record, best.record) ? one : best),
      null,
    );

  /** Directories are named after their apps, not always with the very id. */
  const appsHere = (): readonly string[] => {
    if (files.info(root) === null) return [];
    return files.list(root).flatMap((folder) => {
      const above = `${root}${folder}/`;
      const record = files
        .list(above)
        .map((name) => `${above}${name}/${RECORD_FILE}`)
        .find((place) => files.info(place) !== null);
      if (record === undefined) return [];
      return [textOr(fieldsOf(parseJson(files.readText(record)))['pluginId'], '') || decodeURIComponent(folder)];
    });
  };

  const saveRecord = (directory: string, record: PackageRecord) => {
    saveStateFile(files, directory + RECORD_FILE, JSON.stringify(record));
  };

  /** A slow line brings a package in half a minute; meanwhile the user may open other things. */
  const fetchPackage = async ({ id, mobileContentHash }: ExtItem) => {
    const bundle = await lastingRead(
      () => ask.computer.read((calls) => calls.fetchExtBundle(id), FETCH_MS),
      () => signal.aborted,
    );
    // In the home network somebody could slip in a package together with its digest, but not the list that names the digest.
    if (bundle.sha256 === mobileContentHash?.toLowerCase()) return bundle;
    return ask.computer.sealed((calls) => calls.fetchExtBundle(id), FETCH_MS);
  };

  const install = async (app: ExtItem): Promise<InstalledPackage> => {
    await files.ready();
    const known = newestOf(app.id);
    const { stage, source, appLinks } = app;
    const told = { ...present({ appLinks }), pages: app.mobilePages, capabilities: app.mobileCapabilities };
    if (known !== null && !remotePackageChanged(known.record, app)) {
      const { appLinks: _, ...kept } = known.record;
      const record = { ...kept, ...told };
      if (!sameFact(record, known.record)) saveRecord(known.directory, record);
      return { ...known, record };
    }
    const { archive, files: declared, version, contentHash } = await fetchPackage(app);
    const { isSafeRelPath, readArchive, refusedPackage, unpack } = await unpacking.load();
    const entries = readArchive(archive);
    if (entries.length === 0) throw refusedPackage('bundle 解包为空');
    const names = new Set(entries.map(({ name }) => name));
    for (const path of listOf(declared)) {
      if (!isText(path) || !isSafeRelPath(path) || path.endsWith('/')) throw refusedPackage('bundle 声明含非法文件路径');
      if (!names.has(path)) throw refusedPackage(`bundle 声明文件缺失：${path}`);
    }
    const above = directoryOf(app.id);
    const name = installDirName(version, contentHash);
    let directory = `${above}${name}/`;
    for (let again = 2; files.info(directory) !== null; again++) directory = `${above}${name}.${again}/`;
    // The market may have said more of it than the computer knows.
    const visibility = known?.record.visibility ?? app.visibility;
    const record: PackageRecord = {
      ...present({ stage, source, visibility }),
      ...told,
      pluginId: app.id,
      name: app.name,
      version,
      contentHash,
      installedAt: clock.wall(),
      files: [...names],
    };
    try {
      await unpack({ files, clock }, archive, entries, directory);
      saveRecord(directory, record);
    } catch (error) {
      if (files.info(directory) !== null) files.delete(directory);
      throw error;
    }
    return { record, directory };
  };

  /** Older ones that stay only take room. */
  const forgetOthers = (appId: string, { directory }: InstalledPackage) => {
    const above = directoryOf(appId);
    try {
      for (const other of files.list(above)) if (`${above}${other}/` !== directory) files.delete(`${above}${other}/`);
    } catch (error) {
      deps.warn(`旧版本未删除：${messageOf(error)}`);
    }
  };

  /** No list of apps says any longer that the phone has an older one. */
  const tellNewest = async (appId: string) => {
    const { catalog } = domains;
    const withoutIt = (outdated: ReadonlySet<string>) =>
      outdated.has(appId) ? new Set([...outdated].filter((id) => id !== appId)) : outdated;
    await submit([catalog.update(({ outdatedApps }) => ({ outdatedApps: withoutIt(outdatedApps) }))]);
  };

  return {
    async installedList() {
      await files.ready();
      return appsHere().flatMap((id) => newestOf(id) ?? []);
    },
    async find(appId) {
      await files.ready();
      return newestOf(appId);
    },
    installExtPackage: (app, isInUse = () => false) =>
      takeTurn(`orvo.mobile.apps.${app.id}`, async () => {
        await settled();
        const installed = await install(app);
        if (!isInUse()) forgetOthers(app.id, installed);
        await settled();
        tellNewest(app.id).catch(() => undefined);
        return installed;
      }),
    async amend(appId, changes) {
      await files.ready();
      for (const { directory, record } of packagesOf(appId)) saveRecord(directory, { ...record, ...changes } as PackageRecord);
    },
  };
}
