import { expect, it } from 'vitest';
import { plainText } from './plain-text';

it.each([
  ['[速度.csv](/files/速度.csv) 在这里\n\n### 结果\n\n- **快**一倍\n- `npm test`\n\n…', '速度.csv 在这里 结果 快一倍 npm test …'],
  ['共 **38 个测试', '共 38 个测试'],
  ['| a | b |\n|---|---|\n| 1 | *2* |\n\n---\n> 3 * 4', 'a b 1 2 3 * 4'],
  [`a${'\n'.repeat(20_000)}b`, 'a b'],
  ['', ''],
])('%.80j reads %j on one line', (markdown, plain) => {
  expect(plainText(markdown)).toBe(plain);
});
