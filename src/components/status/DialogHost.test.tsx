import { expect, it } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { createDialogs } from '../../platform/dialog/create-dialogs';
import { DialogHost } from './DialogHost';

const page = createPage();

it('asks one question after the other, and takes one answer to each', async () => {
  const dialogs = createDialogs();
  const answers: string[] = [];
  const answer = (text: string) => ({ text, onPress: () => answers.push(text) });
  dialogs.show({ title: 'Remove?', dismissable: true, buttons: [answer('Keep'), answer('Remove')] });
  dialogs.show({ title: 'Retry?', buttons: [answer('Retry')] });
  dialogs.show({ title: 'Leave?', buttons: [answer('Leave'), { ...answer('Stay'), style: 'cancel' }] });
  dialogs.show({ title: 'Done' });
  page.show(<DialogHost dialogs={dialogs} />);

  const escape = async () => {
    await page.after(() => {
      // A modal listens to the keyboard once it has faded in.
      for (const part of document.querySelectorAll('div')) part.dispatchEvent(new Event('animationend', { bubbles: true }));
    });
    await page.after(() => {
      document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape' }));
    });
  };
  expect(page.text()).toContain('Remove?');
  expect(page.text()).not.toContain('Retry?');
  await escape();
  expect(page.text()).toContain('Retry?');
  await escape();
  const asked = dialogs.current();
  await page.press('Retry');
  if (asked !== null) dialogs.answer(asked, answer('again'));
  expect(page.text()).toContain('Leave?');
  await escape();
  expect(page.text()).toContain('Done');
  await escape();
  expect([answers, dialogs.current()]).toEqual([['Retry', 'Stay'], null]);
});
