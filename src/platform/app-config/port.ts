/**
 * What a build or the place that hosts it decides: one text each, empty when not set.
 *
 * On the phone these are the extras of the app's configuration. In the browser the page loads `/settings.js` from its host
 * before the app; that script may set `globalThis.orvoSettings` to an object with any of these fields. A host without the
 * file gets the release's defaults.
 */
export interface AppConfig {
  readonly version: string;
  /** "production", "test" or "dev"; empty means production. */
  readonly environment: string;
  readonly accountBaseUrl: string;
  readonly serverBaseUrl: string;
  /** Who may open which mini app. */
  readonly marketBaseUrl: string;
  readonly buildStamp: string;
  readonly orvoPcBaseUrl: string;
  readonly orvoWorkspacePath: string;
  readonly paymentSupportUrl: string;
  /** Where people get the program for their computer. */
  readonly websiteUrl: string;
  /** Host and port of the development server that the app was loaded from. */
  readonly developmentHost: string;
  /** "1" switches the link control on. */
  readonly linkControl: string;
  readonly linkUrl: string;
}
