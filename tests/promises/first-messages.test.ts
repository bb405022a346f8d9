import { expect, it } from 'vitest';
import { homeStateOf } from '../../src/components/home/home-state';
import { connectedPhone } from '../whole-phone';

const messageOf = (text: string) => ({ text, attachments: [], model: null, thinkingLevel: null });

async function enter() {
  const { phone, clock, world } = await connectedPhone();
  const { state, finish, deps } = phone;
  await finish(state().refreshHomeModel());
  const { draft } = homeStateOf(state());
  if (draft === null) throw new Error('no draft');
  const place = [draft.ownerKey, draft.key] as const;
  return { phone, clock, world, state, finish, drafts: deps.drafts, place };
}

it.each(['sends another one', 'chooses another workspace'])('tells of a first message that was lost, though its user %s', async (what) => {
  const { state, clock, world, finish, drafts, place } = await enter();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 60_000, lose: 'request' });
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(1000);
  if (what === 'sends another one') {
    void state().startPendingFirstMessage(messageOf('乙'));
    await clock.advance(1000);
    await state().consumePendingFirstMessage();
  } else await finish(state().selectWorkspaceDirectory(state().workspaceRecents.at(-1) ?? ''));
  await clock.advance(10_000);
  expect(state().pendingFirstMessage).toMatchObject({ text: '甲', status: 'error' });
  expect((await drafts.loadComposerDraft(...place))?.text).toBe('甲');
});

it('shuts nobody out whose computer cannot say what became of a first message', async () => {
  const { state, clock, world } = await enter();
  world.faults.add({ method: 'GET', path: '/agent/sessions/requests/', answer: { status: 404 } });
  world.faults.add({ method: 'POST', path: '/agent/sessions', times: 1, silent: true });
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(10_000);
  expect(state().pendingFirstMessage?.status).toBe('error');
});

it('gives a first message back with its pictures when it is taken back before it has left', async () => {
  const { phone, state, clock, finish, drafts, place } = await enter();
  const picture = {
    stagingId: 'inline:1',
    inlineDataUrl: 'data:image/png;base64,AAAA',
    name: 'a',
    mime: 'image/png',
    size: 3,
    kind: 'image',
  } as const;
  const content = { text: '甲', attachments: [picture], selection: { start: 0, end: 0 } };
  const draftHandoff = await drafts.prepareDraftHandoff(...place, content);
  phone.networkInfo.set({ type: 'none', connected: false });
  void state().startPendingFirstMessage({
    ...messageOf('甲'),
    attachments: [{ mime: picture.mime, url: picture.inlineDataUrl }],
    draftHandoff,
  });
  await clock.advance(300);
  await finish(state().withdrawPendingFirstMessage(state().pendingFirstMessage?.clientRequestId ?? ''));
  expect(await drafts.loadComposerDraft(...place)).toMatchObject({ text: '甲', attachments: [picture] });
});
