// Everything that people change at their computer, by the names of the calls that carry it.
import { wait } from '../../../lib/clock';
import { fieldsOf, idOf, isText, type JsonRecord } from '../../../lib/json';
import { conversationTexts } from '../../../src/components/conversation/texts';
import { historyTexts } from '../../../src/components/history/texts';
import { homeStateOf } from '../../../src/components/home/home-state';
import { firstMessageOf } from '../../../src/components/home/send-first';
import { modelTexts } from '../../../src/components/models/texts';
import { refusalText } from '../../../src/components/providers/refusal-text';
import { sleepTexts } from '../../../src/components/settings/texts';
import type { ComputerWrite } from '../../../src/features/control-plane/clients/writes';
import { deviceCopy } from '../../../src/features/control-plane/core/copy/copy';
import { failureSentence, failureText } from '../../../src/features/control-plane/core/failure-text';
import type { UserRow } from '../../../src/features/control-plane/sessions/model/rows/chat-row';
import { heldRowMessageId } from '../../../src/features/control-plane/sessions/model/rows/row-cache';
import { play, told, type Home, type Play } from './play';

const SHOP = '/Users/xiaohe/code/lantern-shop';
const max = { providerId: 'hanhai', modelId: 'hanhai-max' };
const gateway = { name: '工作室', baseUrl: 'https://fast.example/v1', apiKey: 'secret', api: 'openai-completions' };

const firstOf = ({ resting: [id = ''] }: Home) => id;
const saying = (sentence: string) => (error: unknown) => failureSentence(error, sentence);
/** What the page of a session hears from an action that tells by itself. */
const hearing = async (act: (hear: (text: string) => void) => Promise<unknown>): Promise<string | null> => {
  const heard: string[] = [];
  await act((text) => void heard.push(text));
  return heard.join(' ') || null;
};

/** Opens a session and has its assistant do something; answers the session when `until` holds. */
const atWork = (words: string, until: (home: Home, id: string) => boolean) => async (home: Home) => {
  const id = firstOf(home);
  await home.open(id);
  home.world.pace.speed = 0.3;
  await home.phone.answer(home.phone.state().sendPrompt(id, words));
  for (let waited = 0; !until(home, id) && waited < 60_000; waited += 100) await home.clock.advance(100);
  return id;
};
const sessionOf = ({ computer }: Home, id: string) => computer.engine.sessions.get(id);
const permissionOf = ({ phone }: Home, id: string) => phone.state().pendingPermissionsByConversation[id]?.[0]?.id;
const questionOf = ({ phone }: Home, id: string) => phone.state().pendingQuestionsByConversation[id]?.[0]?.id;
/** The first choice of each. */
const rowsFor = ({ phone }: Home, id: string) =>
  phone.state().pendingQuestionsByConversation[id]?.[0]?.questions.map(({ options }) => [options[0]?.label ?? '']) ?? [];
const isAsked = (home: Home, id: string) => permissionOf(home, id) !== undefined || questionOf(home, id) !== undefined;

const accountsOf = async ({ phone }: Home): Promise<readonly JsonRecord[]> =>
  (await phone.answer(phone.state().getProviderAccounts('hanhai')))
    .map(fieldsOf)
    .map((account) => ({ ...account, id: idOf(account['id']) }));
const accountAt = (place: number) => async (home: Home) => idOf((await accountsOf(home))[place]?.['id']);
const keysOf = async ({ phone }: Home): Promise<readonly JsonRecord[]> =>
  (await phone.answer(phone.state().getApiKeyPool('hanhai'))).map(fieldsOf).map((key) => ({ ...key, id: idOf(key['id']) }));
const twoKeys = async (home: Home) => {
  await home.phone.answer(home.phone.state().addApiKey('hanhai', { key: 'the-second-key' }, null));
  return String((await keysOf(home)).find(({ isCurrent }) => isCurrent !== true)?.['id']);
};
const ownProvider = async (home: Home) => {
  await home.phone.answer(home.phone.state().showCatalogContents());
  await home.phone.answer(home.phone.state().addCustomProvider(gateway));
  return customOf(home)[0]?.id ?? '';
};
const customOf = ({ phone }: Home) => phone.state().catalogContents?.providers.filter(({ kind }) => kind === 'custom') ?? [];
const settingsOf = async ({ phone }: Home) =>
  fieldsOf(fieldsOf(await phone.answer(phone.state().readComputer((calls) => calls.getAgentSettings())))['dedide']);

const PROMPT = '给新到的灯笼写文案';
const hasPrompt = ({ computer }: Home) =>
  computer.engine.sessions.all().some(({ items }) => items.some(({ message }) => message.parts.some(({ text }) => text === PROMPT)));
/** What stands at the message in the end. */
const markOf = ({ phone }: Home): string | null => {
  const row = phone.state().activeSessionRows.find((one) => one.kind === 'user' && userText(one) === PROMPT);
  if (row?.kind !== 'user') return '发送失败';
  return row.unconfirmed === true ? '没有收到答复' : row.failed === true ? '发送失败' : null;
};
const userText = ({ parts }: UserRow) => parts.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('');
const waiting = async (home: Home) => {
  const id = await atWork('写一篇很长的故事', (now, session) => sessionOf(now, session)?.busy === true)(home);
  home.computer.engine.turns.send(id, { text: '再短一点', clientRequestId: 'pc_1', queue: 'followUp' });
  await home.clock.advance(1000);
  return id;
};
const heldIn = ({ phone }: Home) => heldRowMessageId(phone.state().activeSessionRows.find(({ kind }) => kind === 'held')?.id ?? '') ?? '';

export const atTheComputer: Readonly<Record<ComputerWrite, Play | readonly Play[] | string>> = {
  renameSession: play({
    request: { method: 'PATCH', path: '/agent/sessions/' },
    act: (home) => told(home.phone.state().renameSession(firstOf(home), '晨间'), saying(historyTexts.renameFailed)),
    isDone: (home) => sessionOf(home, firstOf(home))?.title === '晨间',
  }),
  deleteSession: play({
    request: { method: 'DELETE', path: '/agent/sessions/' },
    act: (home) => told(home.phone.state().deleteSession(firstOf(home)), saying(historyTexts.deleteFailed)),
    isDone: (home) => sessionOf(home, firstOf(home)) === undefined,
  }),
  setSessionModel: play({
    request: { method: 'POST', path: '/model' },
    act: (home) => told(home.phone.state().chooseSessionModel(firstOf(home), max)),
    isDone: (home) => sessionOf(home, firstOf(home))?.model.modelId === max.modelId,
  }),
  setSessionThinkingLevel: play({
    request: { method: 'POST', path: '/thinking-level' },
    act: (home) => told(home.phone.state().chooseSessionThinking(firstOf(home), 'low'), saying(modelTexts.thinkingFailed(''))),
    isDone: (home) => sessionOf(home, firstOf(home))?.thinkingLevel === 'low',
  }),
  createSession: play({
    request: { method: 'POST', path: '/agent/sessions' },
    prepare: ({ phone }) => phone.answer(phone.state().refreshHomeModel()),
    async act({ phone, clock }) {
      await phone
        .state()
        .startPendingFirstMessage(
          firstMessageOf(
            { text: PROMPT, attachments: [], handoff: undefined },
            homeStateOf(phone.state()),
            homeStateOf(phone.state()).draft,
          ),
        );
      await wait(clock, 20_000);
      const { message } = homeStateOf(phone.state());
      return message?.fate === 'unclear' ? '没有收到答复' : message?.fate === 'failed' ? '发送失败' : null;
    },
    isDone: hasPrompt,
  }),
  sendPromptRich: [
    play<string>({
      request: { method: 'POST', path: '/prompt' },
      prepare: async (home) => {
        await home.open(firstOf(home));
        return firstOf(home);
      },
      async act(home, id) {
        await home.phone.state().sendPrompt(id, PROMPT);
        await wait(home.clock, 20_000);
        return markOf(home);
      },
      isDone: hasPrompt,
    }),
    play<string>({
      note: 'a failed turn again',
      request: { method: 'POST', path: '/prompt' },
      prepare: async (home) => {
        const id = await atWork('失败', (now, session) => sessionOf(now, session)?.terminal?.reason === 'error')(home);
        await home.clock.advance(1000);
        return id;
      },
      act: ({ phone }, id) =>
        hearing((hear) =>
          phone.state().retryFailedTurn(id, ({ text }) => {
            hear(text);
          }),
        ),
      isDone: (home, id) => sessionOf(home, id)?.terminal?.reason === 'completed' || sessionOf(home, id)?.busy === true,
    }),
  ],
  deleteQueuedMessage: play<string>({
    request: { method: 'DELETE', path: '/queue/' },
    prepare: waiting,
    act: (home, id) => told(home.phone.state().recallQueuedMessage(id, heldIn(home)), () => deviceCopy().deliveryActions.recallUnknown),
    isDone: (home, id) => sessionOf(home, id)?.queue.length === 0,
  }),
  drainQueuedMessages: play<string>({
    request: { method: 'POST', path: '/queue/drain' },
    prepare: async (home) => {
      const id = await waiting(home);
      // Twice: what goes on, and what would follow.
      await home.phone.answer(home.phone.state().stopGeneration(id));
      await home.phone.answer(home.phone.state().stopGeneration(id));
      await home.clock.advance(3000);
      return id;
    },
    act: ({ phone }, id) => told(phone.state().drainQueuedMessages(id), saying(conversationTexts.sendFailed(''))),
    isDone: (home, id) => sessionOf(home, id)?.queue.length === 0,
  }),
  abortPrompt: play<string>({
    request: { method: 'POST', path: '/abort' },
    prepare: atWork('写一篇很长的故事', (home, id) => sessionOf(home, id)?.busy === true),
    act: ({ phone }, id) => hearing((hear) => phone.state().stopGeneration(id, hear)),
    isDone: (home, id) => sessionOf(home, id)?.terminal?.reason === 'aborted',
  }),
  abortSubagent: play<string>({
    request: { method: 'POST', path: '/subagents/' },
    prepare: atWork('分头一起查', (home, id) => sessionOf(home, id)?.subagents.some(({ status }) => status === 'running') === true),
    act: (home, id) => told(home.phone.state().stopSubagent(id, sessionOf(home, id)?.subagents[0]?.subagentId ?? '')),
    isDone: (home, id) => sessionOf(home, id)?.subagents[0]?.status === 'aborted',
  }),
  replyPermission: play<string>({
    request: { method: 'POST', path: '/agent/permissions/' },
    prepare: atWork('删除旧的构建', isAsked),
    act: (home, id) => hearing((hear) => home.phone.state().respondToPermission(id, permissionOf(home, id) ?? '', 'once', hear)),
    isDone: (home, id) => home.computer.engine.interactions.permissions().every(({ sessionId }) => sessionId !== id),
  }),
  replyQuestion: play<string>({
    request: { method: 'POST', path: '/agent/questions/' },
    prepare: atWork('问我两件事', isAsked),
    act: (home, id) => hearing((hear) => home.phone.state().respondToQuestion(id, questionOf(home, id) ?? '', rowsFor(home, id), hear)),
    isDone: (home, id) => questionOf(home, id) === undefined,
  }),
  rejectQuestion: play<string>({
    request: { method: 'POST', path: '/agent/questions/' },
    prepare: atWork('问我两件事', isAsked),
    act: (home, id) => hearing((hear) => home.phone.state().rejectQuestion(id, questionOf(home, id) ?? '', hear)),
    isDone: (home, id) => questionOf(home, id) === undefined,
  }),
  replyNativeAsk: 'the same button as replyQuestion, for a form',
  setWorkspace: play({
    request: { method: 'POST', path: '/agent/workspace' },
    act: ({ phone }) => told(phone.state().selectWorkspaceDirectory('/Users/xiaohe/code/tea-map')),
    isDone: ({ computer }) => computer.engine.workspace() === '/Users/xiaohe/code/tea-map',
  }),
  patchWorkspaceMeta: play({
    request: { method: 'PATCH', path: '/workspace/meta' },
    act: ({ phone }) => told(phone.state().patchWorkspaceMeta(SHOP, { folded: true }), saying(historyTexts.actionFailed)),
    isDone: async ({ phone }) => (await phone.answer(phone.state().loadWorkspaceView())).meta[SHOP]?.folded === true,
  }),
  createWorkspaceDir: play({
    request: { method: 'POST', path: '/workspace/mkdir' },
    act: ({ phone }) => told(phone.state().createWorkspaceDirectory('/Users/xiaohe/code/备份')),
    isDone: async ({ phone }) =>
      (await phone.answer(phone.state().listWorkspaceDirectories('/Users/xiaohe/code'))).dirs.some(({ name }) => name === '备份'),
  }),
  putWorkspaceHomeDefault: play({
    request: { method: 'PUT', path: '/model-selection/workspace' },
    async prepare({ phone }) {
      await phone.answer(phone.state().loadAgentCatalog());
      await phone.answer(phone.state().refreshHomeModel());
    },
    async act({ phone }) {
      await phone.state().chooseHomeModel(max);
      return phone.state().homeDefault.error;
    },
    isDone: async ({ phone }) => {
      const { currentWorkspacePath } = phone.state();
      const stored = await phone.answer(phone.state().readComputer((calls) => calls.getWorkspaceHomeDefault(currentWorkspacePath)));
      return stored?.model.modelId === max.modelId;
    },
  }),
  putAgentSettings: play({
    request: { method: 'PUT', path: '/agent/settings' },
    act: ({ phone }) => told(phone.state().changeDefaults({ selection: max })),
    isDone: async (home) => (await settingsOf(home))['defaultModel'] === 'hanhai/hanhai-max',
  }),
  setPowerMode: play({
    request: { method: 'PUT', path: '/agent/power-mode' },
    act: ({ phone }) => told(phone.state().setPcPowerMode('never_on_ac'), saying(sleepTexts.notSet)),
    isDone: async ({ phone }) => (await phone.answer(phone.state().getPcPowerMode())).mode === 'never_on_ac',
  }),

  disconnectProviderAccount: play<string>({
    request: { method: 'POST', path: '/disconnect' },
    prepare: accountAt(1),
    act: ({ phone }, account) => told(phone.state().disconnectProviderAccount('hanhai', account), refusalText),
    isDone: async (home, account) => (await accountsOf(home)).every(({ id }) => id !== account),
  }),
  setActiveProviderAccount: play<string>({
    request: { method: 'POST', path: '/activate' },
    prepare: accountAt(1),
    act: ({ phone }, account) => told(phone.state().setActiveProviderAccount('hanhai', account), refusalText),
    isDone: async (home, account) => (await accountsOf(home))[0]?.['id'] === account,
  }),
  enableProviderAccount: play<string>({
    request: { method: 'POST', path: '/enable' },
    prepare: accountAt(2),
    act: ({ phone }, account) => told(phone.state().enableProviderAccount('hanhai', account), refusalText),
    isDone: async (home, account) => (await accountsOf(home)).some(({ id, disabledCause }) => id === account && !isText(disabledCause)),
  }),
  addApiKey: play<number>({
    request: { method: 'POST', path: '/apikey-pool' },
    prepare: async (home) => (await keysOf(home)).length,
    act: async ({ phone }) =>
      told(
        phone
          .state()
          .getApiKeyPool('hanhai')
          .then((keys) =>
            phone.state().addApiKey(
              'hanhai',
              { key: 'the-second-key' },
              keys.map((key) => String(fieldsOf(key)['id'])),
            ),
          ),
        refusalText,
      ),
    isDone: async (home, before) => (await keysOf(home)).length > before,
  }),
  activateApiKey: play<string>({
    request: { method: 'POST', path: '/activate' },
    prepare: twoKeys,
    act: ({ phone }, id) => told(phone.state().activateApiKey('hanhai', id), refusalText),
    isDone: async (home, key) => (await keysOf(home)).some(({ id, isCurrent }) => id === key && isCurrent === true),
  }),
  removeApiKey: play<string>({
    request: { method: 'DELETE', path: '/apikey-pool/' },
    prepare: twoKeys,
    act: ({ phone }, id) => told(phone.state().removeApiKey('hanhai', id), refusalText),
    isDone: async (home, key) => (await keysOf(home)).every(({ id }) => id !== key),
  }),
  renameApiKey: play<string>({
    request: { method: 'PATCH', path: '/apikey-pool/' },
    prepare: twoKeys,
    act: ({ phone }, id) => told(phone.state().renameApiKey('hanhai', id, '备用'), refusalText),
    isDone: async (home, key) => (await keysOf(home)).some(({ id, label }) => id === key && label === '备用'),
  }),
  addCustomProvider: play({
    request: { method: 'POST', path: '/providers/custom' },
    prepare: ({ phone }) => phone.answer(phone.state().showCatalogContents()),
    act: ({ phone }) => told(phone.state().addCustomProvider(gateway), refusalText),
    isDone: async (home) => {
      await home.phone.answer(home.phone.state().refreshCatalog());
      return customOf(home).length > 0;
    },
  }),
  setCustomProviderModelSelected: play<string>({
    request: { method: 'PUT', path: '/model-selection' },
    prepare: ownProvider,
    async act({ phone }, id) {
      const [model] = await phone.state().readComputer((calls) => calls.getCustomProviderModelSelection(id));
      return told(phone.state().offerModel(id, String(fieldsOf(model)['id']), fieldsOf(model)['selected'] !== true), refusalText);
    },
    isDone: async ({ phone }, id) => {
      const [model] = await phone.answer(phone.state().readComputer((calls) => calls.getCustomProviderModelSelection(id)));
      return fieldsOf(model)['selected'] !== true;
    },
  }),
  disconnectCustomProvider: play<string>({
    request: { method: 'POST', path: '/disconnect' },
    prepare: ownProvider,
    act: ({ phone }, id) => told(phone.state().removeCustomProvider(id), refusalText),
    isDone: async (home) => {
      await home.phone.answer(home.phone.state().refreshCatalog());
      return customOf(home).length === 0;
    },
  }),
  refreshCustomProviderModels: play<string>({
    request: { method: 'POST', path: '/models-refresh' },
    prepare: ownProvider,
    act: ({ phone }, id) => told(phone.state().refreshProviderModels(id), refusalText),
    isDone: () => true,
    isUnseen: true,
  }),

  marketInstall: play({
    request: { method: 'POST', path: '/market/install' },
    act: ({ phone }) => told(phone.state().installApp('film-shelf')),
    isDone: ({ phone }) => phone.state().computerApps?.some(({ id }) => id === 'film-shelf') === true,
  }),
  submitAppReview: play({
    request: { method: 'POST', path: '/rate' },
    act: ({ phone }) => told(phone.state().reviewApp('tea-timer', { score: 5, comment: '好用' }, [])),
    isDone: async ({ phone }) =>
      JSON.stringify(await phone.answer(phone.state().readComputer((calls) => calls.appReviews('tea-timer')))).includes('好用'),
  }),
  sendMobileDiag: play({
    request: { method: 'POST', path: '/agent/diag/mobile' },
    act: ({ phone }) => told(phone.state().handOverDiagnostics('all of it'), (error) => failureText(error, '发送失败')),
    isDone: ({ computer }) => computer.engine.toldByPhone() === 'all of it',
    isUnseen: true,
  }),
  syncAgentUsageNow: 'for the next visit of the page; nobody is told',
  resetSseEgress: 'begins a comparison that shows by itself when it has not begun',
};
