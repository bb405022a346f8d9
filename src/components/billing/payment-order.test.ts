import { expect, it } from 'vitest';
import { qrCodePath } from '../ui/images/qr-code';
import { hasRenderablePaymentQRCode, readOrder } from './payment-order';

it('draws a code of every payment address that fits into one, and of no other', () => {
  const start = 'https://pay.example/';
  const longest = start + 'x'.repeat(2311);
  const isDrawn = (qrCodeUrl: string) => {
    const order = readOrder({ id: '1', qrCodeUrl });
    return order !== null && hasRenderablePaymentQRCode(order);
  };
  expect([longest, `${longest}x`, 'orvo-pay://mock/1', ''].map(isDrawn)).toEqual([true, false, false, false]);
  expect(qrCodePath(longest).size).toBeGreaterThan(0);
  expect(() => qrCodePath(`${longest}x`)).toThrow('Capacity overflow');
});
