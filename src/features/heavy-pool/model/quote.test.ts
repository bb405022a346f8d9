import { expect, it } from 'vitest';
import { heavyQuoteView } from './quote';
import { signedAddress } from './signed-address';

const reply = (bytes: number, rate = 1_000_000, totalMicroYuan = 600_000) => ({
  bytes,
  price: { version: 'p1', baseMicroYuanPerGb: rate, surchargeBps: 2000 },
  balance: { experienceMicroYuan: 600_000, monthlyMicroYuan: 0, paidMicroYuan: 1_000_000 },
  spaceRemainingBytes: 7,
  totalMicroYuan,
});

it('tells the price to the last micro-yuan, or that the server means another', () => {
  const quote = heavyQuoteView(reply(500_000_000), 500_000_000);
  expect(quote).toMatchObject({ totalMicroYuan: 600_000, isFree: true });
  expect(
    typeof quote === 'object' &&
      quote?.lines
        .slice(1, 3)
        .join(' ')
        .match(/\d+\.\d\d/g),
  ).toEqual(['1.00', '1.20', '0.50', '0.10', '0.60']);
  // Beyond what numbers hold exactly.
  expect(heavyQuoteView(reply(499_999_999, 500_000_001, 299_999_998), 499_999_999)).toMatchObject({
    totalMicroYuan: 299_999_998,
    isFree: false,
  });
  expect(heavyQuoteView(reply(500_000_000, 1_000_000, 600_001), 500_000_000)).toBe('changed');
  expect(heavyQuoteView(reply(3), 4)).toBeNull();
  expect(heavyQuoteView({ ...reply(3), balance: { experienceMicroYuan: 1 } }, 3)).toBeNull();
});

it.each([
  ['/pool/1?token=t', 'https://server.test/pool/1?token=t'],
  ['https://server.test/pool/1?token=', 'https://server.test/pool/1?token='],
  ['https://elsewhere.test/pool/1?token=t', undefined],
  ['//elsewhere.test/pool/1?token=t', undefined],
  ['https://me:secret@server.test/pool/1?token=t', undefined],
  ['/pool/2?token=t', undefined],
  ['/pool/1/../2?token=t', undefined],
  ['/pool/1', undefined],
  ['http://[', undefined],
  [7, undefined],
])('sends no byte to another address than the one ordered: %s', (answered, url) => {
  expect(signedAddress(answered, 'https://server.test', '/pool/1')?.url).toBe(url);
});
