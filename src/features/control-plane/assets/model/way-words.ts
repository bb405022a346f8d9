import { deviceCopy } from '../../core/copy/copy';
import { MOST_IMAGES, type WayRefusal } from './choose-way';

/** Why a file cannot go now, for the user. */
export function refusalText(refusal: WayRefusal): string {
  const { attachments, relayLimit } = deviceCopy();
  switch (refusal) {
    case 'images':
      return attachments.imageLimit(MOST_IMAGES);
    case 'size':
      return attachments.directSizeLimit('500 MB');
    case 'congested':
      return relayLimit.account;
    case 'confirming':
      return attachments.confirming;
    case 'phone-offline':
      return attachments.offlinePhone;
    case 'computer-offline':
      return attachments.offlineComputer;
    case 'none':
      return attachments.directRequired;
  }
}
