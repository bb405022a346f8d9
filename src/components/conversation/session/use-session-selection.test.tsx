import { expect, it } from 'vitest';
import { createPage } from '../../../../tests/screens/page';
import { SampleCore } from '../../../../tests/screens/sample-core';
import { createSampleStore } from '../../../../tests/screens/sample-store';
import { useSessionSelection } from './use-session-selection';

const page = createPage();
const place = { ownerKey: 'owner', key: 'draft' };
const model = (modelId: string) => ({ providerId: 'dedide', modelId });

function Choice() {
  const { selection, restore } = useSessionSelection('s1', place);
  const restoreDraft = () => {
    restore({ ...place, draftSelection: { model: model('of-draft') } });
  };
  return (
    <button aria-label="restore" onClick={restoreDraft}>
      {selection.model?.modelId ?? 'none'} {selection.thinkingLevel ?? 'none'}
    </button>
  );
}

it('takes what the session runs with, else what the draft was written with, else the defaults of the phone', async () => {
  const store = createSampleStore();
  const show = async (defaults: unknown) => {
    await page.after(() => {
      store.setState({ loadChatDefaults: () => Promise.resolve(defaults) } as object);
    });
    page.show(
      <SampleCore store={store}>
        <Choice key={JSON.stringify(defaults)} />
      </SampleCore>,
    );
    await page.after(0);
  };
  await show({ selection: 'broken' });
  expect(page.text()).toBe('none none');
  await show({ selection: model('of-phone'), thinkingLevel: 'high' });
  expect(page.text()).toBe('of-phone high');
  await page.press('restore');
  expect(page.text()).toBe('of-draft high');
  await page.after(() => {
    store.setState({ sessionModelById: { s1: model('of-session') }, sessionThinkingById: { s1: 'low' } });
  });
  expect(page.text()).toBe('of-session low');
});
