import { expect, it } from 'vitest';
import { fileName } from './file-name';

it('names a copy so that it stays in its folder, fits there, and keeps its ending', () => {
  const names: readonly (readonly [string, string])[] = [
    ['合同 第二版.pdf', '合同_第二版.pdf'],
    ['../../databases/app.db', '_.._databases_app.db'],
    ['..', 'file'],
    ['', 'file'],
    ['.env', 'env'],
    ['invoice\u202efdp.exe', 'invoice_u202efdp.exe'],
    [`${'很'.repeat(300)}.docx`, `${'很'.repeat(60)}.docx`],
  ];
  expect(names.map(([name]) => fileName(name))).toEqual(names.map(([, expected]) => expected));
});
