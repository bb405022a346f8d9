import { expect, it } from 'vitest';
import { capStart, capText } from '../../../../../../lib/cut-text';
import { createSeededRandom } from '../../../../../../lib/random';
import { endOfLine, truncateOneLine } from './session-text';

it('reads no more of a long text than it shows, and shows the same', () => {
  const random = createSeededRandom(1);
  const letters = ['a', '会', '。', ' ', '\n', ' '.repeat(40)];
  for (let round = 0; round < 500; round++) {
    const text = Array.from({ length: random() * 60 }, () => letters[Math.floor(random() * letters.length)] ?? '').join('');
    const whole = text.replace(/\s+/g, ' ').trim();
    expect(truncateOneLine(text, 9)).toBe(capText(whole, 9));
    expect(capStart(endOfLine(text, 9), 9)).toBe(capStart(whole, 9));
  }
});
