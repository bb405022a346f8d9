// What has become of a letter that the user has sent.
import { fieldsOf, textOr } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';

export interface DeliveryLabel {
  readonly label: string;
  readonly tone: 'pending' | 'queued' | 'delivered' | 'read' | 'failed';
}

const stopped: Readonly<Record<string, DeliveryLabel>> = {
  deleted: { label: '会话已删除', tone: 'failed' },
  paused: { label: '对方已暂停', tone: 'queued' },
  error: { label: '未送达', tone: 'failed' },
};

const states: Readonly<Record<string, DeliveryLabel>> = {
  delivered: { label: '已送达', tone: 'delivered' },
  partial: { label: '部分设备已送达', tone: 'delivered' },
  queued: { label: '等待对方接收', tone: 'queued' },
  rejected: { label: '未送达', tone: 'failed' },
  revoked: { label: '未送达', tone: 'failed' },
  expired: { label: '已过期', tone: 'failed' },
};

export function formatMobileDeliveryStatus(letter: unknown): DeliveryLabel {
  const { deliveryStatus, peerRead, state } = fieldsOf(letter);
  return (
    entryOf(stopped, textOr(fieldsOf(deliveryStatus)['status'], '')) ??
    (peerRead ? { label: '已读', tone: 'read' } : (entryOf(states, textOr(state, '')) ?? { label: '待发送', tone: 'pending' }))
  );
}
