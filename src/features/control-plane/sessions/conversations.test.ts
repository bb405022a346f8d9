import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';
import { sessionDraft } from '../prompts/model/session-draft';

it('what was written to a session, and never sent, goes with it when its user deletes it', async () => {
  const { phone, resting } = await connectedPhone();
  const { loadComposerDraft, saveComposerDraft } = phone.deps.drafts;
  const drafts = resting.slice(0, 2).map((id) => sessionDraft(phone.state(), id) ?? { ownerKey: '', key: '' });
  for (const { ownerKey, key } of drafts)
    await saveComposerDraft(ownerKey, key, { text: '还没发', attachments: [], selection: { start: 0, end: 0 } });
  await phone.answer(phone.state().deleteSession(resting[0] ?? ''));
  const left = await Promise.all(drafts.map(({ ownerKey, key }) => loadComposerDraft(ownerKey, key)));
  expect(left.map((draft) => draft?.text)).toEqual([undefined, '还没发']);
});
