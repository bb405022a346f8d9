import { expect, it } from 'vitest';
import { connectedPhone, startPhone } from '../../../tests/whole-phone';

it('keeps icons for the next start among the large texts, until their user signs out', async () => {
  const { phone, world, clock, kept } = await connectedPhone();
  await phone.finish(phone.state().refreshAppsNow());
  for (const app of phone.state().computerApps ?? []) await phone.finish(phone.state().loadAppIcon(app));
  const icons = phone.state().appIcons;
  expect(Object.values(icons).some(({ icon }) => icon !== null)).toBe(true);
  phone.host.dispose();

  const next = startPhone({ ...world, http: { request: () => Promise.reject(new TypeError('offline')) } }, clock, kept);
  await clock.advance(100);
  expect(next.state().appIcons).toEqual(Object.fromEntries(Object.entries(icons).filter(([, { icon }]) => icon !== null)));
  expect([...kept.saved.keys()].filter((key) => key.includes('icons'))).toEqual([]);
  await next.finish(next.state().logoutAccount());
  expect([...kept.texts.keys()].filter((key) => key.includes('icons'))).toEqual([]);
  next.host.dispose();
});
