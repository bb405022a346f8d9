// Under which heading the bytes of a call or an event are counted. In each table the first row that fits is taken.

type Rules = readonly (readonly [pattern: RegExp, category: string])[];

const rest: Rules = [
  [/^asr$/, 'asr.up'],
  [/^events$/, 'rest.events'],
  [/^sessions\/[^/]+\/messages/, 'rest.messages'],
  [/^sessions\/[^/]+\/prompt/, 'rest.prompt'],
  [/^sessions\/[^/]+\/subagents\/[^/]+\/abort/, 'rest.subagent-abort'],
  [/^sessions\/[^/]+\/(abort|model|thinking-level)/, 'rest.session-op'],
  [/^sessions/, 'rest.sessions'],
  [/^ext\/[^/]+\/(bundle|ui-mobile|icon)/, 'rest.bundle'],
  [/^ext\/market/, 'rest.market'],
  [/^ext\//, 'rest.ext'],
  [/^sysapp\//, 'rest.sysapp'],
  [/^(usage|stats)/, 'rest.usage'],
  [/^(models|providers)$|^providers\//, 'rest.catalog'],
  [/^settings/, 'rest.settings'],
  [/^auth\//, 'rest.auth'],
  [/^(permissions|questions)/, 'rest.interact'],
  [/^diag\//, 'rest.diag'],
  [/^health$/, 'rest.health'],
];

const account: Rules = [
  [/sms/, 'account.sms'],
  [/qr/, 'account.qr'],
  [/token|refresh/, 'account.token'],
  [/devices/, 'account.devices'],
];

const dataChannel: Rules = [
  [/^response$/, 'dc.response'],
  [/^stream_chunk$/, 'dc.stream'],
  [/^(stream_end|cancel)$/, 'dc.stream-ctl'],
  [/^error$/, 'dc.error'],
];

const first = (rules: Rules, text: string, other: string) => rules.find(([pattern]) => pattern.test(text))?.[1] ?? other;
const withoutQuery = (path: string) => path.replace(/\?.*$/s, '').replace(/^\//, '');

/** Of a path on the computer, without "/agent". */
export const classifyRestPath = (path: string) => first(rest, withoutQuery(path), 'rest.other');
export const classifyAccountPath = (path: string) => first(account, withoutQuery(path), 'account.other');
export const classifyDcEnvelope = (type: string) => first(dataChannel, type, 'dc.other');

const LONGEST_PATH = 180;

/** A path that can be shown and shared: no host, no ids, and of the query only which view of the data was asked for. */
export function safeTrafficPath(path: string): string {
  const profile = /[?&]profile=([\w.-]{1,64})(?:&|$)/.exec(path)?.[1];
  const shown = path
    .replace(/\?.*$/s, '')
    .replace(/^.*\/agent(?=\/)/s, '')
    .replace(/\/(sessions|providers|devices)\/[^/]+/g, '/$1/:id')
    .slice(0, LONGEST_PATH);
  return profile === undefined ? shown : `${shown}?profile=${profile}`;
}
