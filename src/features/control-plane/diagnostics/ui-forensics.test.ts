import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createUiForensics } from './ui-forensics';

it('logs each giant payload once, and tells what was on screen', async () => {
  const clock = createManualClock();
  const lines: string[] = [];
  const forensics = createUiForensics({ clock, log: (kind, detail) => lines.push(`${kind} ${detail}`) });
  for (const bytes of [524_287, 524_288, 524_300, 600_000]) forensics.reportGiantPayload('rest', '/sessions', bytes);
  expect(lines).toEqual(['probe 大载荷 rest /sessions 512KB', 'probe 大载荷 rest /sessions 586KB']);

  expect(forensics.uiForensicsSnapshot()).toMatchObject({ route: '(未知)', openModals: [], lastTouchAgoMs: null });
  forensics.registerModal('question', true);
  forensics.registerModal('question', true);
  forensics.registerModal('model', true);
  forensics.registerModal('question', false);
  forensics.markTouch();
  await clock.advance(300);
  expect(forensics.uiForensicsSnapshot()).toMatchObject({ openModals: ['model'], lastTouchAgoMs: 300 });
  forensics.noteRootRender();
  expect([forensics.drainRenderCount(), forensics.drainRenderCount(), forensics.getLastRenderSample()]).toEqual([1, 0, -1]);
});
