// A group is read again every five seconds, mostly without news.
import { parseJson } from '../lib/json';
import { groupMessagesOf } from '../src/features/control-plane/clients/model/group-replies';
import { reconcileGroupMessages } from '../src/features/friends/model/same-records';
import { race, type Benchmark } from './benchmark';

const reply = JSON.stringify(
  Array.from({ length: 100 }, (_, at) => ({
    messageId: `message-${at}`,
    seq: at + 1,
    text: `第 ${at} 条：底座改宽了，图纸在群文件里，@CodeBot 看一下尺寸对不对。`,
    senderAccountId: '204811',
    senderDeviceId: '',
    senderType: at % 3 === 0 ? 'agent' : 'human',
    senderName: '林晓禾',
    createdAt: 1_798_761_600_000 + at,
    mentions: ['CodeBot'],
    targetMemberIds: ['member-1'],
    replyToMemberId: '',
  })),
);
const read = () => groupMessagesOf(parseJson(reply));

export const benchmark: Benchmark = {
  about: 'a group is read again and has nothing new',
  run({ size, report }) {
    const shown = read();
    const again = read();
    const kept = reconcileGroupMessages(shown, again);
    report({ figure: 'rows drawn', ours: kept === shown ? 0 : kept.filter((message) => !shown.includes(message)).length, goal: 0 });

    const times = size(50, 1);
    const repeat = (work: () => unknown) => () => {
      for (let turn = 0; turn < times; turn++) work();
    };
    const took = race(
      size(40, 1),
      repeat(() => reconcileGroupMessages(shown, again)),
      repeat(() => parseJson(reply)),
    );
    report({ figure: `comparing 100 messages ${times} times, beside parsing them`, ...took, goal: 0.1 });
    return Promise.resolve();
  },
};
