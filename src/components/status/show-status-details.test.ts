import { expect, it } from 'vitest';
import type { DialogRequest } from '../../platform/dialog/port';
import type { ChatStatusNotice } from './chat-status-registry';
import { showStatusDetails } from './show-status-details';

const onPress = () => undefined;

it.each<[string, Partial<ChatStatusNotice>, string | undefined, string]>([
  ['a way on', { details: 'why', actions: [{ label: '重试', onPress }] }, 'why', '重试 关闭'],
  ['English buttons', { details: 'broken', actions: [{ label: 'Retry', onPress }] }, undefined, 'Retry Close'],
  ['a button that closes it', { actions: [{ label: '知道了', onPress, closes: true }] }, undefined, '知道了'],
  ['nothing to press', {}, undefined, 'Close'],
])('says everything once and can be closed in one way: %s', (_name, notice, message, buttons) => {
  const shown: DialogRequest[] = [];
  const entry = {
    lease: { surface: '', active: true, epoch: 0 },
    revision: 0,
    notice: { kind: 'error', text: 'broken', ...notice },
  } as const;
  showStatusDetails({ showDialog: (request) => shown.push(request), entry, invoke: () => Promise.resolve(true), onFailure: onPress });
  expect(shown.map((dialog) => [dialog.message, dialog.buttons?.map(({ text }) => text).join(' ')])).toEqual([[message, buttons]]);
});
