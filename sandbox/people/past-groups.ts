// The groups that there were before the world began.
import { MINUTE } from '../../lib/clock';
import { present } from '../../lib/json';
import type { GroupMemberType } from '../../shared/friends/group-records';
import type { Group, Groups } from './groups';
import { jonas, mara, xiaohe, zhou } from './who';

/**
 * The account is kept as text because the groups compare it with String(person).
 */
const member = (person: number, displayName: string, memberType: GroupMemberType = 'human', deviceId?: string) => ({
  accountId: String(person),
  displayName,
  memberType,
  ...present({ deviceId }),
});

/**
 * A file in a group is JSON inside the text of an ordinary message.
 */
const plan = JSON.stringify({
  orvoFriendGroupAttachments: 1,
  text: '新图纸',
  files: [{ name: '灯架-第三版.pdf', kind: 'file', mime: 'application/pdf', size: 214_000, sha256: '' }],
  deliveries: [],
});

/**
 * The friendships must exist before this runs, because create leaves out anybody who is not the
 * creator's friend.
 */
export function tellPastGroups(groups: Groups, now: number): void {
  const say = (group: Group, minutesAgo: number, by: ReturnType<typeof member>, text: string) => {
    const { accountId, displayName, memberType, deviceId } = by;
    const sender = {
      senderAccountId: accountId,
      senderName: displayName,
      senderType: memberType,
      ...present({ senderDeviceId: deviceId }),
    };
    // The given time replaces the current one: 1500 minutes puts a message 25 hours back, and the
    // group's own date follows it.
    groups.say(group, { ...sender, text, createdAt: now - minutesAgo * MINUTE });
  };
  const [me, wood, bergen] = [member(xiaohe, '晓禾'), member(zhou, '老周（木工）'), member(mara, 'Mara Lindqvist')];
  const bot = member(xiaohe, 'Code Bot', 'agent', 'pc-studio');

  const tides = groups.create(me, 'Tide chart lanterns', [bergen]);
  say(tides, 1500, bergen, 'Shipping on Thursday!');

  const samples = groups.create(me, '月兔灯笼 · 打样小组', [bergen, wood]);
  // These join without being asked. Their order matters: Code Bot is the first assistant in the
  // group and so answers sooner than the second.
  for (const one of [bot, member(zhou, '木工助手', 'agent', 'pc-workshop'), member(xiaohe, 'devbox', 'device', 'pc-study')])
    groups.join(samples, one);
  // Neighbours accept for people only, so this one stays pending until its owner answers.
  groups.invite(samples, xiaohe, member(mara, "Mara's assistant", 'agent', 'pc-nordlicht'));
  // Told oldest first, from 300 down to 190 minutes ago, because seq follows the order of the
  // calls and not the dates.
  say(samples, 300, wood, plan);
  say(samples, 290, me, '收到，辛苦了！');
  say(samples, 200, wood, '底座改宽了，图纸在群文件里，@CodeBot 看一下尺寸对不对');
  say(samples, 198, bot, '第 3 页的孔距是 62 mm，第 5 页写成了 64 mm。以哪一页为准？');
  say(samples, 190, me, '以第 3 页为准');

  const market = groups.create(member(jonas, 'Jonas Feld'), 'Winter market', [bergen]);
  // Leaves a pending invitation, which the group test accepts.
  groups.invite(market, mara, member(xiaohe, '晓禾'));
}
