import { expect, it } from 'vitest';
import { createManualClock } from '../../../lib/manual-clock';
import { createAppMeter } from '../../features/control-plane/diagnostics/app-meter';
import { routeLines, fmtBytes, usageRows } from './usage-rows';

it('adds up what an app has asked, and puts the busiest first', () => {
  const { noteAppCall, noteAppCache, appUse } = createAppMeter(createManualClock());
  noteAppCache('quiet', { hit: 2, loaderCalls: 'many' });
  for (const isWell of [true, true, false]) noteAppCall('constructor')(isWell);
  const rows = usageRows(
    appUse(),
    new Map([['unknown', 2048]]),
    new Map<string, number | 'err'>([
      ['constructor', 27],
      ['unknown', 'err'],
    ]),
  );
  expect(rows).toEqual([
    { id: 'constructor', lines: ['桥 RPC ×3（错 1） · 均 0ms', '本机资产 0B · 数据版本 v27'] },
    { id: 'quiet', lines: ['缓存 命中 2 / 未中 0 / 回旧 0 / 拉取 0', '本机资产 0B'] },
    { id: 'unknown', lines: ['本机资产 2.0KB · 数据版本 不可达'] },
  ]);
  expect([0, 1023, 1024, 1_048_576].map(fmtBytes)).toEqual(['0B', '1023B', '1.0KB', '1.0MB']);
});

it('shows the calls of apps alone, with a mean only where there is one', () => {
  const routes = { '/agent/ext/a': { n: 4, errors: 1, totalMs: 10 }, '/agent/sysapp/b': { n: 0 }, '/agent/models': { n: 99 } };
  expect(routeLines({ routes })).toEqual(['/agent/ext/a ×4（错 1） · 均 3ms', '/agent/sysapp/b ×0']);
  expect(routeLines('nothing')).toEqual([]);
});
