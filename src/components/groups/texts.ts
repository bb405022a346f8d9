import type { GroupMemberType } from '../../../shared/friends/group-records';

export const memberLabels: Readonly<Record<GroupMemberType, string>> = { agent: 'AI Agent', device: '设备', human: '用户' };

export const listTexts = {
  title: '跨用户 / 设备 / Agent 群聊',
  create: '创建群聊',
  invites: (count: number) => `待处理群邀请 (${count})`,
  own: '我的群聊',
  groups: (count: number) => `我的群聊 (${count})`,
  none: '暂无群聊，点击右上角创建',
  tag: '群聊',
  invite: '群聊邀请',
  invitedBy: (name: string, label: string) => `${name} 邀请加入 · ${label}`,
  accept: '同意',
  decline: '拒绝',
  heads: (count: number) => `${count}人`,
  noMessage: '点击进入群聊',
  failed: '加载群聊失败',
  answerFailed: '处理群邀请失败',
} as const;

export const chatTexts = {
  back: '返回群列表',
  leave: '退出群聊',
  members: (count: number) => `${count} 位成员 · 独立会话上下文`,
  none: '暂无群消息，可点击下方 @成员 精准提醒设备或 AI Agent',
  write: '发群消息（@Agent 才会触发响应）...',
  send: '发送',
  failed: '加载群消息失败',
  sendFailed: '发送失败',
  leaveFailed: '退群失败',
} as const;

export const createTexts = {
  title: '创建群聊',
  close: '关闭',
  beside: '关闭创建群聊',
  name: '输入群名称',
  rule: (heads: number, direct: number) => `预计总人数 ${heads}（≤${direct} 直接入群；>${direct} 将向外部成员发送入群邀请）`,
  cancel: '取消',
  create: '创建群聊',
  creating: '创建中...',
  failed: '创建群聊失败',
} as const;
