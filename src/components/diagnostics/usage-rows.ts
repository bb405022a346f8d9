// What each mini app costs phone and computer, as lines; the busiest app first.
import { fieldsOf, numberOr } from '../../../lib/json';
import type { AppUse } from '../../features/control-plane/diagnostics/app-meter';
import { usageTexts as texts } from './page-texts';

interface AppUsageRow {
  readonly id: string;
  readonly lines: readonly string[];
}

/** What the computer says of an app's data; "err" when it says nothing. */
export type DataVersions = ReadonlyMap<string, number | 'err'>;

export function fmtBytes(bytes: number): string {
  if (bytes >= 1_048_576) return `${(bytes / 1_048_576).toFixed(1)}MB`;
  return bytes >= 1024 ? `${(bytes / 1024).toFixed(1)}KB` : `${bytes}B`;
}

const activityOf = ({ asked, cache }: AppUse) => (asked?.calls ?? 0) + (cache?.hit ?? 0) + (cache?.miss ?? 0);
const meanOf = (total: number, count: number) => (count === 0 ? 0 : Math.round(total / count));

function versionText(version: number | 'err' | undefined): string {
  if (version === undefined) return '';
  return version === 'err' ? texts.noVersion : texts.version(version);
}

export function usageRows(
  apps: ReadonlyMap<string, AppUse>,
  assets: ReadonlyMap<string, number>,
  versions: DataVersions,
): readonly AppUsageRow[] {
  return Array.from(new Set([...apps.keys(), ...assets.keys()]), (id) => ({ id, use: apps.get(id) ?? {} }))
    .sort((a, b) => activityOf(b.use) - activityOf(a.use))
    .map(({ id, use: { asked, cache } }) => ({
      id,
      lines: [
        ...(asked === undefined ? [] : [texts.asked(asked.calls, asked.errors, meanOf(asked.totalMs, asked.calls))]),
        ...(cache === undefined ? [] : [texts.cache(cache)]),
        texts.assets(fmtBytes(assets.get(id) ?? 0)) + versionText(versions.get(id)),
      ],
    }));
}

const SHOWN_ROUTES = 6;

/** The computer's own figures of the calls that apps make, the most frequent first. */
export function routeLines(metrics: unknown): readonly string[] {
  return Object.entries(fieldsOf(fieldsOf(metrics)['routes']))
    .filter(([route]) => /\/ext|sysapp/.test(route))
    .map(([route, counted]) => {
      const { n, errors, totalMs } = fieldsOf(counted);
      return { route, n: numberOr(n, 0), errors: numberOr(errors, 0), totalMs: numberOr(totalMs, 0) };
    })
    .sort((a, b) => b.n - a.n)
    .slice(0, SHOWN_ROUTES)
    .map(({ route, n, errors, totalMs }) => texts.route(route, n, errors, n > 0 ? meanOf(totalMs, n) : null));
}
