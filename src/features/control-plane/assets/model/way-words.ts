import { deviceCopy } from '../../core/copy/copy';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../prompts/model/small-prompt-image';
import type { WayRefusal } from './admit-chat-attachment';

/**
 * "apart": the picture lies on the computer, and only a prompt that goes there directly may name it. "channel": only a direct road takes
 * the file. "mixed": the picture lies only in the cloud, beside files that cannot go there. "unknown": its name is of no known kind.
 * "gone": whoever had it does not know it any more, and the phone has no copy.
 */
export type FileRefusal = WayRefusal | 'apart' | 'channel' | 'mixed' | 'unknown' | 'gone';

/** Why a file cannot go now, for the user. */
export function refusalText(refusal: FileRefusal, networkType = ''): string {
  const { attachments, relayLimit } = deviceCopy();
  switch (refusal) {
    case 'images':
      return attachments.imageLimit(SMALL_IMAGE_MAX_PER_PROMPT);
    case 'size':
      return attachments.directSizeLimit('500 MB');
    case 'congested':
      return relayLimit.account;
    case 'apart':
      return networkType === 'wifi' ? attachments.relayWifi : attachments.relayMobile;
    case 'channel':
      return attachments.channelUnavailable;
    case 'mixed':
      return '请将封网小图与其他附件分开发送，草稿已保留';
    case 'unknown':
      return '已存的云端附件不能经备用通道发送，请与电脑直连后重新选择附件（Wi-Fi 或蜂窝网络均可）';
    case 'gone':
      return '附件已失效，请重新选择';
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
