import { expect, it } from 'vitest';
import { previewRows } from './preview-rows';

it('shows of a session what the phone knows of its messages', () => {
  const message = { ordinal: 1, bodyLoaded: false } as const;
  const file = { assetId: 'a', mime: 'text/csv', name: 'prices.csv' };
  const rows = previewRows({
    messages: [
      { ...message, id: '1', preview: 'Sort them' },
      { ...message, id: '2', role: 'assistant', preview: 'Done: **all**' },
      { ...message, id: 'work', role: 'assistant', preview: '' },
      { ...message, id: '3', role: 'assistant', preview: '', attachments: [file] },
      { ...message, id: '4', role: 'assistant', preview: 'Sorted', attachments: [file] },
    ],
  });
  expect(rows).toEqual([
    { kind: 'user', id: 'work-preview:1', parts: [{ type: 'text', text: 'Sort them' }] },
    { kind: 'assistant', id: 'work-preview:2', text: 'Done: **all**', streaming: false },
    { kind: 'user', id: 'work-preview:3', parts: [{ type: 'file', file: { ...file, url: '' } }] },
    { kind: 'assistant', id: 'work-preview:4', text: 'Sorted', streaming: false },
    { kind: 'user', id: 'work-preview:4:files', parts: [{ type: 'file', file: { ...file, url: '' } }] },
  ]);
});
