// Everything that an assistant may ask, answered as the dialogs of a session do it; and each answer as the computer received it.
import { deepEqual, equal, ok } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import { answerRow, entryWithOption, entryWithText, firstEntries } from '../../src/components/conversation-sheets/ask-entries';
import { buildDetailsPreview, formatPermissionDetails } from '../../src/components/conversation-sheets/permission-details';
import type { PermissionReply } from '../../src/features/control-plane/clients/calls/interactions';
import type { AskDialogQuestion } from '../../src/features/control-plane/prompts/model/ask/ask-dialog';
import type { PendingQuestion } from '../../src/features/control-plane/prompts/model/pending-request';
import { newPhone, startPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

/** What is chosen and written in the fields of a form, by their names. */
const inForm: Readonly<Record<string, { readonly choose?: readonly string[]; readonly write?: string }>> = {
  name: { write: ' 晓禾 ' },
  day: { write: '2027-03-01' },
  room: { choose: ['tea-room'], write: '阳台 ' },
  extras: { choose: ['手写卡片', '备用灯泡', '礼盒'] },
  paper: { choose: ['宣纸', '绢面'] },
  note: { write: '谢谢\n' },
};

function fill(questions: readonly AskDialogQuestion[]) {
  const entries = firstEntries(questions);
  return questions.map((question, at) => {
    const { choose = [], write } = inForm[question.id] ?? {};
    let entry = choose.reduce((chosen, value) => entryWithOption(question, chosen, value), entries[at] ?? { chosen: [], text: '' });
    if (write !== undefined) entry = entryWithText(question, entry, write);
    return answerRow(question, entry);
  });
}

const plain: Readonly<Record<string, readonly (readonly string[])[]>> = {
  '用哪一个分支发布？': [['next']],
  给这次发布起个名字: [['春天']],
  '什么时候上线？': [['今晚十点'], ['仓库', '老板']],
};

const text = (value: string) => ({ selectedOptions: [], customInput: value });
const filled = [
  { id: 'name', ...text(' 晓禾 ') },
  { id: 'mail', ...text('xiaohe@example.com') },
  { id: 'shop', ...text('') },
  { id: 'count', ...text('2') },
  { id: 'day', ...text('2027-03-01') },
  { id: 'room', ...text('阳台') },
  { id: 'extras', selectedOptions: ['手写卡片', '备用灯泡'] },
  { id: 'paper', selectedOptions: ['绢面'] },
  { id: 'note', ...text('谢谢\n') },
  { id: 'order', ...text('ord-1042') },
];

/** In the order in which the computer asks. */
const received = [
  { decision: 'allow' },
  { decision: 'session' },
  { decision: 'always' },
  { answer: 'next' },
  { answer: '首页' },
  { answer: '关于我们' },
  { answer: '✔ Done selecting' },
  { answer: '春天' },
  {
    answer: {
      answers: [
        { id: 'when', selectedOptions: ['今晚十点'] },
        { id: 'who', selectedOptions: ['仓库'], customInput: '老板' },
      ],
    },
  },
  { answer: { answers: filled } },
  { answer: { answers: filled } },
  { answer: { answers: [{ id: 'agree', selectedOptions: ['继续'] }], timedOut: true } },
  { decision: 'deny' },
  { decision: 'allow' },
];

async function approve({ say }: Stage) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const phone = startPhone(world, clock, newPhone());
  const { state, finish } = phone;
  await finish(state().loginToAccount('13800138001', 'Orvo2027'));
  await finish(state().connectToDevice('pc-studio'));
  const { sessions } = world.computer('pc-studio').engine;
  const session = sessions.all().find(({ busy }) => !busy)?.id ?? '';
  await finish(state().setActiveSession(session));
  await clock.advance(3000);
  world.log.clear();

  const failures: string[] = [];
  const hear = (failure: string) => void failures.push(failure);
  const replies: PermissionReply[] = ['once', 'session', 'always', 'reject'];
  const answer = ({ id, nativeAsk, questions: [first], timeout }: PendingQuestion) => {
    const header = first?.header ?? '';
    say(`\n${header}`);
    const rows = plain[header];
    if (rows !== undefined) return state().respondToQuestion(session, id, rows, hear);
    if (nativeAsk === undefined) return state().respondToQuestionMulti(session, id, ['首页', '关于我们'], hear);
    return state().respondToQuestion(session, id, fill(nativeAsk as readonly AskDialogQuestion[]), hear, timeout !== undefined);
  };

  world.log.watch(({ method, path, body }) => {
    if (method === 'POST' && /\/(permissions|questions)\//.test(path)) say(`  ${body}`);
  });
  const settle = async (prompt: string) => {
    await finish(state().sendPrompt(session, prompt));
    for (let rounds = 0; sessions.get(session)?.busy === true; rounds++) {
      ok(rounds < 2000, 'the computer waits for an answer that does not come');
      await clock.advance(100);
      const permission = state().pendingPermissionsByConversation[session]?.[0];
      const question = state().pendingQuestionsByConversation[session]?.[0];
      if (permission !== undefined) {
        const { preview, truncated } = buildDetailsPreview(formatPermissionDetails(permission) ?? '');
        const lines = preview.split('\n');
        say(`\n${permission.permission}\n  ${lines.length} lines and ${preview.length} characters of it${truncated ? ', and more' : ''}`);
        await finish(state().respondToPermission(session, permission.id, replies.shift() ?? 'once', hear));
      } else if (question !== undefined) await finish(answer(question));
    }
  };
  await settle('每一种问题');
  await settle('删除缓存');

  // This was asked before the phone came.
  const [[earlier, [request]] = ['', []]] = Object.entries(state().pendingPermissionsByConversation);
  await finish(state().setActiveSession(earlier));
  await clock.advance(3000);
  say(`\n${request?.permission}`);
  await finish(state().respondToPermission(earlier, request?.id ?? '', 'once', hear));
  await clock.advance(5000);
  equal(state().activeTailStatus, null);

  const answers = world.log.find({ method: 'POST', path: /\/(permissions|questions)\// });
  deepEqual(
    answers.map(({ body }) => JSON.parse(body) as unknown),
    received,
  );
  deepEqual([failures, answers.filter(({ status }) => status !== 200)], [[], []]);
  equal(state().notice, null);
  phone.host.dispose();
}

export const scenario: Scenario = {
  about: 'every permission and every kind of question, each answer as the computer received it',
  run: approve,
};
