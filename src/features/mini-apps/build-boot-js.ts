// `boot.js`, which every page loads before its own scripts. It is written for each document anew, so it never is out of date: what the
// page must know at once stands in front, then comes the script that is the same for all.
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { AppPageData } from '../control-plane/storage/model/app-page-state';
import type { PackageRecord } from './model/package-record';
import { pageScript } from './page-script';
import { LOADED, type PageTheme, written } from './page-scripts';

interface BootFacts {
  readonly app: ExtItem;
  readonly record: PackageRecord;
  readonly environment: string;
  readonly theme: PageTheme;
  readonly online: boolean;
  /** Where the user left the app. */
  readonly place: AppPageData | null;
  /** Stands before everything that the document says, so that no other site within the page can speak for it. */
  readonly key: string;
}

export function buildBootJs({ app, record, environment, theme, online, place, key }: BootFacts): string {
  const { id: pluginId, mobileCapabilities: capabilities, mobilePages: pages, appLinks } = app;
  const { pageId, path, pageState, navigation } = place ?? {};
  const globals = {
    __ORVO_MOBILE__: { env: 'mobile', bridge: 'v1', pluginId, capabilities, pages, theme },
    __ORVO_ENV__: environment,
    __ORVO_APP_LINKS__: {
      contract: appLinks ?? { version: 1, appId: pluginId, actions: [], legacyInteractions: [], errors: [] },
      packageVersion: record.version,
      packageHash: record.contentHash,
    },
    __ORVO_INITIAL_ONLINE__: online,
    __ORVO_INITIAL_HASH__: path ?? pageId ?? '',
    __ORVO_INITIAL_STATE__: pageId !== undefined && pageState !== undefined ? { [pageId]: pageState } : {},
    __ORVO_INITIAL_NAVIGATION__: navigation,
  };
  const lines = Object.entries(globals).map(([name, value]) => `window.${name}=${written(value)};`);
  return `${lines.join('\n')}
(function(key){
var phone=window.ReactNativeWebView;
window.__orvoPostToPhone=phone?window.top===window?function(text){phone.postMessage(key+text)}:undefined:window.parent!==window?function(text){window.parent.postMessage(key+text,"*")}:undefined;
window.addEventListener("load",function(){if(window.__orvoPostToPhone)window.__orvoPostToPhone(${written(LOADED)})});
})(${written(key)});
${pageScript}`;
}
