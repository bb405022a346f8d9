import { expect, it } from 'vitest';
import { atEveryPoint, flows, troublesOnTheWay } from '../scenarios/prompts/every-point';

it.each(flows.flatMap((flow) => troublesOnTheWay.map((trouble) => [flow, trouble.name, trouble] as const)))(
  'brings a %s to its end, once, when %s',
  async (flow, _name, trouble) => {
    expect(await atEveryPoint(flow, trouble)).toBeGreaterThan(0);
  },
);
