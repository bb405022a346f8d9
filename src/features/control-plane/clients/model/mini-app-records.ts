// Mini apps as the engine lists them: those installed on the computer, and those that the market offers.
import { tellUser } from '../../../../../lib/coded-error';
import { fieldsOf, isRecord, isText, listOf, present, textOr, trimmedOf } from '../../../../../lib/json';
import { type AppLinkContract, readAppLinkContract } from '../../../../../shared/app-links/app-link-contract';
import { isRelayCommandText, MAX_RELAY_COMMANDS } from '../../../../../shared/mobile-net-core/mobile-relay';

interface ExtPage {
  readonly id: string;
  readonly title: string;
  readonly kind?: 'detail';
}

export interface ExtItem {
  readonly id: string;
  /** "cached" as the phone remembers it, until the computer has answered. */
  readonly installationState: 'installed' | 'cached';
  readonly stage?: 'release' | 'beta' | 'dev';
  readonly source?: string;
  readonly visibility?: 'private' | 'public';
  /** What others may open in it. */
  readonly appLinks?: AppLinkContract;
  readonly name: string;
  readonly version: string;
  readonly description: string;
  readonly status: string;
  readonly hasMobileUi: boolean;
  readonly mobilePackageVersion: string;
  readonly mobileContentHash: string | null;
  readonly mobilePages: readonly ExtPage[];
  /** Commands that may pass through the cloud. */
  readonly mobileRelayCommands: readonly string[];
  readonly mobileCapabilities: readonly string[];
}

export interface MarketItem {
  readonly visibility: 'private' | 'public';
  readonly id: string;
  readonly name: string;
  readonly version: string;
  readonly description: string;
  readonly tags: readonly string[];
  readonly iconUrl: string;
  readonly installed: boolean;
  readonly localVersion: string | null;
  readonly status: string | null;
  readonly downloads: number;
}

/** An app that can be named, judged or opened: the market says what is offered, the computer what it has. */
export interface MobileApp extends Omit<MarketItem, 'visibility'> {
  readonly visibility?: MarketItem['visibility'];
  /** Of an installed app: whether the phone can open it. */
  readonly hasMobileUi?: boolean;
}

/** An app's own picture; a drawing comes from outside and is drawn by `ui/SvgDocument` only. */
export type AppIcon = { readonly kind: 'image'; readonly uri: string } | { readonly kind: 'svg'; readonly xml: string };

const textsOf = (value: unknown): readonly string[] => listOf(value).filter(isText);

function pageOf(page: unknown): readonly ExtPage[] {
  const { id, title, kind } = fieldsOf(page);
  if (typeof id !== 'string' || id === '') return [];
  return [{ id, title: textOr(title, id), ...(kind === 'detail' ? { kind } : {}) }];
}

function stageOf(stage: unknown): ExtItem['stage'] {
  if (stage === undefined || stage === 'release' || stage === 'beta' || stage === 'dev') return stage;
  throw tellUser('应用安装 stage 无效，请刷新电脑应用状态');
}

/** An installed app, or null for an entry without an id. */
function mapExtItem(value: unknown): ExtItem | null {
  const item = fieldsOf(value);
  const manifest = isRecord(item['manifest']) ? item['manifest'] : item;
  const id = textOr(item['id'], textOr(manifest['id'], '')).trim();
  if (id === '') return null;
  const { visibility } = item;
  const { pages, capabilities } = fieldsOf(fieldsOf(manifest['ui'])['mobile']);
  const links = readAppLinkContract({ ...manifest, id });
  return {
    id,
    installationState: 'installed',
    ...present({
      stage: stageOf(item['stage']),
      source: textOr(item['source'], undefined),
      visibility: visibility === 'private' || visibility === 'public' ? visibility : undefined,
      appLinks: links.actions.length > 0 || links.errors.length > 0 ? links : undefined,
    }),
    name: trimmedOf(manifest['name']) || id,
    version: textOr(manifest['version'], ''),
    description: textOr(manifest['description'], ''),
    status: textOr(item['status'], ''),
    hasMobileUi: item['hasMobileUi'] === true,
    mobilePackageVersion: textOr(item['mobilePackageVersion'], ''),
    mobileContentHash: textOr(item['mobileContentHash'], null),
    mobilePages: listOf(pages).flatMap(pageOf),
    mobileRelayCommands: listOf(item['mobileRelayCommands']).filter(isRelayCommandText).slice(0, MAX_RELAY_COMMANDS),
    mobileCapabilities: textsOf(capabilities),
  };
}

export function mapExtList(reply: unknown): readonly ExtItem[] {
  const items = Array.isArray(reply) ? reply : fieldsOf(reply)['items'];
  return listOf(items).flatMap((item) => mapExtItem(item) ?? []);
}

/** An app of the market, or null for an entry without an id. */
export function mapMarketItem(value: unknown): MarketItem | null {
  const item = fieldsOf(value);
  const id = trimmedOf(item['id']);
  if (id === '') return null;
  const counted = [item['downloads'], item['download_count']].find((count) => typeof count === 'number');
  return {
    visibility: item['visibility'] === 'private' ? 'private' : 'public',
    id,
    name: trimmedOf(item['name']) || id,
    version: textOr(item['version'], ''),
    description: textOr(item['description'], ''),
    tags: textsOf(item['tags']),
    iconUrl: textOr(item['iconUrl'], ''),
    installed: item['installed'] === true,
    localVersion: textOr(item['localVersion'], null),
    status: textOr(item['status'], null),
    downloads: counted ?? 0,
  };
}

export function mapMarketItems(value: unknown): readonly MarketItem[] {
  return listOf(value).flatMap((item) => mapMarketItem(item) ?? []);
}
