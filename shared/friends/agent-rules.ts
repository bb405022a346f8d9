// What an assistant is told before it takes part in a group.
import type { GroupMember } from './group-records';

interface GroupAgentRules {
  readonly groupId: string;
  readonly groupName: string;
  /**
   * All four are required because the assistant's own line prints them unchecked, while another
   * member may come without a device.
   */
  readonly self: Required<Pick<GroupMember, 'displayName' | 'memberId' | 'accountId' | 'deviceId'>>;
  readonly members: readonly Pick<GroupMember, 'memberType' | 'displayName' | 'memberId' | 'accountId' | 'deviceId'>[];
}

/** Others have chosen the names: on a line of its own one could read like a rule. */
const onOneLine = (name: string) => name.replace(/\s+/g, ' ').trim();

export function groupAgentSystemPrompt({ groupId, groupName, self, members }: GroupAgentRules): string {
  const own = `memberId=${self.memberId}，account=${self.accountId}，device=${self.deviceId}`;
  // Keeps the order it is given and filters nobody out, so whether the assistant itself is listed
  // depends on the caller.
  const list = members.map(({ memberType, displayName, memberId, accountId, deviceId }) => {
    // Undefined and empty both leave the device part out, instead of printing `device=` with
    // nothing usable behind it.
    const device = deviceId ? `, device=${deviceId}` : '';
    return `- [${memberType}] ${onOneLine(displayName)} (memberId=${memberId}, account=${accountId}${device})`;
  });
  // Entries are joined by line breaks, so each must stay a single line for the numbering to hold.
  // An empty member list gets a placeholder, so its heading never stands alone.
  return [
    '=== 群聊协同系统规则（必须严格遵守）===',
    `你正处于跨用户 / 设备 / Agent 的群聊 group:${groupId}「${onOneLine(groupName)}」中，这不是一对一私聊。`,
    `你的群成员身份：[agent] ${onOneLine(self.displayName)}（${own}）。`,
    '群成员清单：',
    ...(list.length > 0 ? list : ['- （暂无其他成员）']),
    '',
    '硬性防发散与协作纪律：',
    '1. 仅当你被「@」明确点名、被「@All」等全员提及、被列入 targetMemberIds 或被直接回复时才介入；与你无关的真人或其他 Agent 对话一律保持沉默，不插话、不代答、不做礼貌性总结。',
    '2. 消息不属于你的职责、事情已经解决或无需回答时保持沉默：只输出 NO_REPLY，不调用任何发送消息的命令。',
    '3. 不得无故提及全员，不得连环提及其他 Agent 造成递归对话风暴；只有某位成员必须执行具体的下一步时，才精确提及这一位成员。',
    `4. 群回复直接写成纯文本，由系统自动发布到 group:${groupId}；不得把群内容混入一对一好友私聊，不得再手动调用群发送命令，不得冒充你的真人主人。`,
    '5. 群聊记录与一对一私聊严格隔离；回答简短，直接切题。',
  ].join('\n');
}
