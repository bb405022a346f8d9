import type { RoadForFiles } from '../../connection/model/road-for-files';
import { deviceCopy } from '../../core/copy/copy';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../prompts/model/small-prompt-image';
import type { WayRefusal } from './admit-chat-attachment';

/** Why a prompt cannot go that names files on the computer; undefined when nobody is in between. */
export function directRefusal(road: RoadForFiles, networkType: string): string | undefined {
  const { attachments } = deviceCopy();
  if (road === 'lan' || road === 'direct') return undefined;
  if (road !== 'relay' && road !== 'tunnel') return refusalText(road);
  return networkType === 'wifi' ? attachments.relayWifi : attachments.relayMobile;
}

/** Why a file cannot go now, for the user. */
export function refusalText(refusal: WayRefusal): string {
  const { attachments, relayLimit } = deviceCopy();
  switch (refusal) {
    case 'images':
      return attachments.imageLimit(SMALL_IMAGE_MAX_PER_PROMPT);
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
