// What lies beside the files of a mini app's page: which version it is, and what the computer said of the app when it was taken.
import { isName, isNumber, isRecord, isText, listOf, parseJson, present } from '../../../../lib/json';
import { sha256HexOfText } from '../../../../lib/sha256';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';

/** A package counts from the moment when this file is there, which is written last. */
export const RECORD_FILE = 'pkg-meta.json';

export interface PackageRecord extends Partial<Pick<ExtItem, 'stage' | 'source' | 'visibility' | 'appLinks'>> {
  readonly pluginId: string;
  readonly name: string;
  readonly version: string;
  readonly contentHash: string;
  readonly installedAt: number;
  /** The paths of its files. */
  readonly files: readonly string[];
  readonly pages: ExtItem['mobilePages'];
  readonly capabilities: readonly string[];
}

const STAGES: readonly unknown[] = ['release', 'beta', 'dev', undefined];

/** Null for what is damaged, unfinished, or another app's. */
export function readPackageRecord(text: string, appId: string): PackageRecord | null {
  const record = parseJson(text);
  if (!isRecord(record)) return null;
  const { pluginId, version, contentHash, installedAt, files, stage, pages, capabilities } = record;
  const isWhole =
    (pluginId === undefined || pluginId === '' || pluginId === appId) &&
    isName(version) &&
    isText(contentHash) &&
    isNumber(installedAt) &&
    installedAt >= 0 &&
    Array.isArray(files) &&
    files.every(isText) &&
    STAGES.includes(stage);
  if (!isWhole) return null;
  return {
    ...(record as unknown as PackageRecord),
    pluginId: appId,
    pages: listOf(pages) as PackageRecord['pages'],
    capabilities: listOf(capabilities).filter(isText),
  };
}

/** The one that counts, of several that lie beside each other. */
export const isNewer = (one: PackageRecord, other: PackageRecord): boolean =>
  one.installedAt === other.installedAt
    ? `${one.version}\0${one.contentHash}` > `${other.version}\0${other.contentHash}`
    : one.installedAt > other.installedAt;

const plain = (name: string) => name.replace(/[^\w.-]/g, '_');

/** Ids that differ only in signs that no directory may have stay apart. */
export function appFolder(appId: string): string {
  const name = plain(appId);
  return name === appId && !/^\.{0,2}$/.test(name) ? name : `${name}-${sha256HexOfText(appId).slice(0, 12)}`;
}

export const installDirName = (version: string, contentHash: string): string =>
  `${plain(version) || '0'}-${contentHash.length < 8 ? '0' : plain(contentHash.slice(0, 8))}`;

/** Whether the computer has another package than this one. */
export function remotePackageChanged(
  { stage = 'release', version, contentHash }: PackageRecord,
  { stage: newStage = 'release', mobilePackageVersion, version: appVersion, mobileContentHash }: ExtItem,
): boolean {
  if (stage !== newStage || version !== (mobilePackageVersion || appVersion)) return true;
  return mobileContentHash !== null && mobileContentHash !== '' && mobileContentHash !== contentHash;
}

/** The app as the computer described it when its package was taken. */
export const installedPluginMetadata = ({ stage, source, visibility, appLinks, ...record }: PackageRecord): ExtItem => ({
  ...present({ stage, source, visibility, appLinks }),
  id: record.pluginId,
  installationState: 'installed',
  name: record.name || '应用',
  version: record.version,
  description: '',
  status: '',
  hasMobileUi: true,
  mobilePackageVersion: record.version,
  mobileContentHash: record.contentHash,
  mobilePages: record.pages,
  mobileRelayCommands: [],
  mobileCapabilities: record.capabilities,
});
