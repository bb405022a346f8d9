// What the phone has put in front of this script (`build-boot-js.ts`).
import type { JsonRecord } from '../../../../lib/json';
import type { AppLinkContract } from '../../../../shared/app-links/app-link-contract';

interface Facts {
  readonly __ORVO_MOBILE__: {
    readonly env: 'mobile';
    readonly bridge: 'v1';
    readonly pluginId: string;
    readonly capabilities: readonly string[];
    readonly pages: readonly { readonly id: string; readonly title: string; readonly kind?: 'detail' }[];
    readonly theme: { readonly mode: string; readonly vars: Readonly<Record<string, string>> };
  };
  readonly __ORVO_APP_LINKS__: {
    readonly contract: AppLinkContract;
    readonly packageVersion: string;
    readonly packageHash: string | null;
  };
  readonly __ORVO_INITIAL_ONLINE__: boolean;
  readonly __ORVO_INITIAL_HASH__: string;
  readonly __ORVO_INITIAL_STATE__: JsonRecord;
  readonly __ORVO_INITIAL_NAVIGATION__: unknown;
  /** What this script makes; the phone keeps `online` true to the facts. */
  readonly OrvoMobile?: { readonly online: boolean };
  /** Missing in a browser's own window. */
  readonly __orvoPostToPhone?: (text: string) => void;
}

export const facts = window as unknown as Facts;
export const { pluginId, pages } = facts.__ORVO_MOBILE__;
