import { beforeEach, expect, it, vi } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { createSampleStore } from '../../../tests/screens/sample-store';
import type { AskDialogQuestion } from '../../features/control-plane/prompts/model/ask/ask-dialog';
import type { PendingPermission, PendingQuestion } from '../../features/control-plane/prompts/model/pending-request';
import { normalizePendingQuestion } from '../../features/control-plane/prompts/model/read-pending-request';
import { ChatStatusProvider } from '../status/ChatStatusProvider';
import { ConversationDialogs } from './ConversationDialogs';

const page = createPage();
const clear = vi.fn<() => boolean>(() => true);
const notices = { publish: () => true, clear, isCurrent: () => true };
const respond = vi.fn<(...answer: unknown[]) => Promise<void>>();
let store: ReturnType<typeof createSampleStore>;

const permission = (id: string): PendingPermission => ({
  id,
  sessionID: 's1',
  permission: `run ${id}`,
  patterns: [],
  metadata: { command: `${id}\n`.repeat(9) },
  always: [],
});

function form(id: string, timeout?: number, more: Partial<AskDialogQuestion> = {}): PendingQuestion {
  const question = { id: 'name', name: 'name', form: 1, control: 'text', question: 'Name', options: [], ...more };
  const request = normalizePendingQuestion({ id, sessionId: 's1', kind: 'ask', questions: [question], timeout });
  if (request === null) throw new Error('not a form');
  return request;
}

async function ask(permissions: readonly PendingPermission[], questions: readonly PendingQuestion[] = []) {
  await page.after(() => {
    store.setState({ pendingPermissionsByConversation: { s1: permissions }, pendingQuestionsByConversation: { s1: questions } });
  });
  // Views are measured a moment later.
  await page.after(0);
}

beforeEach(() => {
  respond.mockReset().mockResolvedValue();
  store = createSampleStore();
  store.setState({ respondToPermission: respond, respondToQuestion: respond } as object);
  page.show(
    <SampleCore store={store}>
      <ChatStatusProvider route="/">
        <ConversationDialogs sessionId="s1" active notices={notices} onFailure={() => undefined} />
      </ChatStatusProvider>
    </SampleCore>,
  );
});

it('takes no press that was meant for the page, keeps the request on display while others arrive, and takes one answer from a double tap', async () => {
  await ask([permission('a')]);
  await page.press('本次允许');
  expect(respond).not.toHaveBeenCalled();
  await page.after(500);
  await page.press('展开全部');
  await ask([permission('b'), permission('a')], [form('q')]);
  expect(page.all('[role=heading], h1')).toEqual(['run a']);
  expect(page.text()).toContain('此会话还有 2 个待审批请求');

  await page.press('本次允许');
  await ask([permission('b')], [form('q')]);
  expect(page.all('[role=heading], h1')).toEqual(['run b']);
  // Details of the next one are folded again.
  expect(page.text()).toContain('展开全部（共 9 行）');
  await page.press('本次允许');
  await page.after(500);
  await page.press('拒绝');
  expect(respond.mock.calls.map(([, id, reply]) => [id, reply])).toEqual([
    ['a', 'once'],
    ['b', 'reject'],
  ]);
});

it('takes no press for a request that has just taken the place of another, which somebody else has answered', async () => {
  await ask([permission('a'), permission('b')]);
  await page.after(500);
  await ask([permission('b')]);
  await page.press('本次允许');
  expect(respond).not.toHaveBeenCalled();
  await page.after(500);
  await page.press('本次允许');
  expect(respond.mock.calls.map(([, id]) => id)).toEqual(['b']);
});

it('takes back what has failed once another device has answered', async () => {
  respond.mockImplementation(async (...[, , , fail]) => (fail as (text: string) => void)('no answer'));
  await ask([permission('b'), permission('a')]);
  await page.after(500);
  await page.press('本次允许');
  await page.after(500);
  clear.mockClear();
  await ask([permission('c'), permission('b'), permission('a')]);
  expect(clear).not.toHaveBeenCalled();
  await ask([permission('c'), permission('a')]);
  expect(clear).toHaveBeenCalledTimes(1);
});

it('sends a form when its time is over, each with its own answers', async () => {
  await ask([], [form('long', 2 ** 31)]);
  await page.type('Name', 'half a na');
  await page.after(60_000);
  expect(respond).not.toHaveBeenCalled();

  await ask([], [form('short', 5000, { defaultValue: 'Ann' })]);
  await page.after(4999);
  expect(respond).not.toHaveBeenCalled();
  await page.after(1);
  expect(respond.mock.calls.map(([, id, rows, , timedOut]) => [id, rows, timedOut])).toEqual([['short', [['Ann']], true]]);
});

it.each([
  [{}, true],
  [{ custom: false }, false],
])("has room for words of one's own unless the question forbids it: %o", async (given, hasRoom) => {
  const request = normalizePendingQuestion({ id: 'q', sessionId: 's1', questions: [{ question: 'Which name?', ...given }] });
  await ask([], request === null ? [] : [request]);
  expect(document.querySelector('textarea, input') !== null).toBe(hasRoom);
});

it('says what is wrong with a form only once it has been sent', async () => {
  await ask([], [form('q', undefined, { required: true })]);
  expect(page.text()).not.toContain('Required');
  await page.after(500);
  await page.press('提交答案');
  expect(page.text()).toContain('Required');
  await page.type('Name', ' Ann ');
  await page.press('提交答案');
  expect(respond.mock.calls.map(([, , rows]) => rows)).toEqual([[[' Ann ']]]);
});

it('asks nobody for a picture before the user wants to see it', async () => {
  const asked = new Set<string>();
  class Picture {
    set src(address: string) {
      asked.add(address);
    }
  }
  vi.stubGlobal('Image', Picture);
  const data = 'data:image/png;base64,iVBORw==';
  const secret = 'https://evil.example/a.png?key=secret';
  const blocks = [
    { kind: 'image', src: secret, alt: 'Look' },
    { kind: 'image', src: data, alt: '' },
    { kind: 'field', name: 'name' },
  ] as const;
  await ask([], [form('q', undefined, { document: { version: 1, sections: [{ title: [], fieldset: false, blocks }] } })]);
  expect([...asked]).toEqual([data]);
  await page.press('显示 evil.example 的图片');
  expect([...asked]).toEqual([data, secret]);
});
