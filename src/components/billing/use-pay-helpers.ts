// What helps to pay on this same phone: the code among the pictures, and the payment app opened with it.
import { useRef, useState } from 'react';
import { dialogs } from '../../platform/dialog';
import { links } from '../../platform/links';
import { photoLibrary } from '../../platform/photo-library';
import type { PaymentOrder } from './payment-order';
import { payTexts as texts } from './texts';

/** Work of which one piece runs at a time. */
function useWork(work: () => Promise<void>): readonly [busy: boolean, start: () => void] {
  const running = useRef(false);
  const [busy, setBusy] = useState(false);
  const run = async () => {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    await work();
    running.current = false;
    setBusy(false);
  };
  return [busy, () => void run()];
}

export function usePayHelpers({ id, qrCodeUrl }: PaymentOrder, app: string) {
  const [saving, save] = useWork(async () => {
    try {
      if (!(await photoLibrary.mayAdd())) {
        dialogs.show(texts.notAllowed);
        return;
      }
      const { qrCodePng } = await import('../ui/qr-code');
      const name = `orvo-pay-qr-${id.replace(/[\\/]/g, '_')}.png`;
      await photoLibrary.add({ name, mimeType: 'image/png', content: qrCodePng(qrCodeUrl) });
      dialogs.show(texts.saved(app));
    } catch {
      dialogs.show(texts.notSaved);
    }
  });
  const [opening, openApp] = useWork(async () => {
    try {
      await links.open(qrCodeUrl);
    } catch {
      dialogs.show(texts.notOpened);
    }
  });
  return { saving, save, opening, openApp };
}
