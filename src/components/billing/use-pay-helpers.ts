// What helps to pay on this same phone: the code among the pictures, and the payment app opened with it.
import { showDialog } from '../../platform/dialog';
import { links } from '../../platform/links';
import { photoLibrary } from '../../platform/photo-library';
import { usePress } from '../page-work/use-press';
import type { PaymentOrder } from './payment-order';
import { payTexts as texts } from './texts';

export function usePayHelpers({ id, qrCodeUrl }: PaymentOrder, app: string) {
  const saving = usePress<'save'>();
  const opening = usePress<'open'>();
  const save = async () => {
    try {
      if (!(await photoLibrary.mayAdd())) {
        showDialog(texts.notAllowed);
        return;
      }
      const { qrCodePng } = await import('../ui/images/camera-codes');
      const name = `orvo-pay-qr-${id.replace(/[\\/]/g, '_')}.png`;
      await photoLibrary.add({ name, mimeType: 'image/png', content: qrCodePng(qrCodeUrl) });
      showDialog(texts.saved(app));
    } catch {
      showDialog(texts.notSaved);
    }
  };
  const openApp = async () => {
    try {
      await links.open(qrCodeUrl);
    } catch {
      showDialog(texts.notOpened);
    }
  };
  return {
    saving: saving.busy !== null,
    save: () => void saving.press('save', save),
    opening: opening.busy !== null,
    openApp: () => void opening.press('open', openApp),
  };
}
