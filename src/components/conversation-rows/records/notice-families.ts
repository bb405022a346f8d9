import { entryOf } from '../../../../lib/records';
import type { NoticeRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import type { IconName } from '../../ui/icon-shapes';
import type { TextTone } from '../../ui/Text';

interface NoticeDisplay {
  readonly icon: IconName;
  readonly label: string;
  readonly tone: TextTone;
}

const NOTICE_SYSTEM_FAMILIES: Readonly<Record<string, NoticeDisplay>> = {
  'notice.info': { icon: 'info', label: '系统', tone: 'accent' },
  'notice.warning': { icon: 'alert-triangle', label: '警告', tone: 'warn' },
  'notice.error': { icon: 'alert-circle', label: '错误', tone: 'danger' },
  'todo.reminder': { icon: 'clock', label: '待办', tone: 'accent' },
  'command.output': { icon: 'terminal', label: '命令', tone: 'ok' },
  'role:system': { icon: 'info', label: '系统消息', tone: 'faint' },
  'async-result': { icon: 'check-circle', label: '后台工作', tone: 'ok' },
  'branch.summary': { icon: 'git-branch', label: '分支摘要', tone: 'faint' },
};

const NOTICE_GENERIC: NoticeDisplay = { icon: 'info', label: '通知', tone: 'faint' };

/** The sender's own type of a notice stands for no family but one: it may be called as it likes. */
export function resolveNoticeDisplay({ noticeKey, customType }: Pick<NoticeRow, 'noticeKey' | 'customType'>): NoticeDisplay {
  const family = noticeKey || (customType === 'async-result' ? customType : '');
  return entryOf(NOTICE_SYSTEM_FAMILIES, family) ?? NOTICE_GENERIC;
}
