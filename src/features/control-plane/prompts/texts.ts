// What the user reads about prompts, answers and the history of the computer's work.
import { messageOf } from '../../../../lib/coded-error';
import { fieldsOf, isText, parseJson, textOr } from '../../../../lib/json';
import { isRefusal } from '../../../../lib/write-or-find';
import { failureSentence, failureText } from '../core/failure-text';
import { OUTBOX_UNREADABLE } from './model/outbox-entry';

export const promptTexts = {
  offline: '手机当前没有网络，消息未发送，草稿已保留',
  accountChanged: '账号连接已变化，草稿已保留',
  attachment: '[附件]',
  scopeChanged: '发送作用域已变化',
  sendFailed: '发送指令失败',
  unconfirmed: '发送结果待确认，请重试查询',
  entryIncomplete: '原发送载荷不完整，请确认后重新发送',
  retryFailed: '恢复发送失败',
  outboxUnreadable: OUTBOX_UNREADABLE,
  entryGone: '原发送记录已不存在，无法查询送达状态',
  otherOwner: '账号或工作区已变化，不能查询原请求',
  neverArrived: '电脑没有收到这条消息',
  noReceipt: '暂时查不到送达回执，请稍后再试',
  queryFailed: '查询送达状态失败，请稍后再试',
  creationFailed: '创建会话失败',
  newSession: '从 Orvo App 创建的新会话。',
  sentElsewhere: '这条消息已在另一个页面发出或修改',
  stillUnconfirmed: '发送结果待核对，请先重试查询',
  restored: '上次发送尚未确认，请重试查询',
  withdrawFailed: '撤回未完成，原发送记录已保留',
  stopFailed: (error: unknown) => failureSentence(error, `停止生成失败，请重试（${reasonOf(error)}）`),
  nothingToRetry: '没有可重试的失败回合',
  turnRetryFailed: (error: unknown) => failureSentence(error, `重试失败：${promptFailure(error, '请稍后再试')}`),
  turnRetryUnknown: '重试结果待确认',
} as const;

/** What some failures mean for the user. */
const meanings: Readonly<Record<string, string>> = {
  outbox_full: '未送达的消息已满 50 条，请先重试它们',
  outbox_integrity: promptTexts.outboxUnreadable,
  outbox_scope_mismatch: promptTexts.scopeChanged,
};

/** What the computer does not take, by the status of its answer. */
const refusals: Readonly<Record<number, string>> = {
  402: '余额不足，请充值后重试',
  404: '这个会话已不在电脑上',
  413: '消息过长，电脑没有接收',
};

/** The computer's own words if they are in the user's language, as far as it has refused something. */
function refusalText(error: unknown): string | undefined {
  const { status, body } = fieldsOf(error);
  if (!isRefusal(error)) return undefined;
  const { message } = fieldsOf(fieldsOf(parseJson(textOr(body, '')))['error']);
  return isText(message) && message.length <= 120 && /\p{Script=Han}/u.test(message) ? message : refusals[Number(status)];
}

export const promptFailure = (error: unknown, fallback: string): string =>
  meanings[messageOf(error)] ?? refusalText(error) ?? failureText(error, fallback);

/** The reason within a sentence. */
const reasonOf = (error: unknown) => (messageOf(error) === 'request_timeout' ? '请求超时' : failureText(error, '网络异常'));

export const answerTexts = {
  permission: {
    name: '权限应答',
    gone: '该审批请求已失效（会话已停止）',
    failed: (error: unknown) => failureSentence(error, `权限应答提交失败，请重试（${reasonOf(error)}）`),
  },
  question: {
    name: '问题应答',
    gone: '该问题已失效（会话已停止）',
    failed: (error: unknown) => failureSentence(error, `答案提交失败，请重试（${reasonOf(error)}）`),
  },
  rejection: {
    name: '问题拒绝',
    gone: '该问题已失效（会话已停止）',
    failed: (error: unknown) => promptFailure(error, '拒绝问题失败'),
  },
} as const;

export const historyTexts = {
  nobody: '工作历史归属未就绪',
  changed: '工作历史归属已变化',
} as const;
