import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

const path = '/agent/sysapp/model-selection/workspace';

it('keeps a model that is chosen while the computer is asked for its revision', async () => {
  const { clock, phone, world } = await connectedPhone();
  const { state } = phone;
  await phone.finish(state().loadAgentCatalog());
  await phone.finish(state().refreshHomeModel());
  // The first write fails: the next one has to ask first.
  world.faults.add({ method: 'PUT', path, delayMs: 300 });
  world.faults.add({ method: 'PUT', path, delayMs: 0, answer: { status: 500 }, times: 1 });
  world.faults.add({ method: 'GET', path, delayMs: 300 });
  void state().chooseHomeThinking('low');
  await clock.advance(100);

  void state().chooseHomeModel({ providerId: 'dedide', modelId: 'tidewater-3-swift' });
  await clock.advance(100);
  void state().chooseHomeModel({ providerId: 'hanhai', modelId: 'hanhai-max' });
  await clock.advance(300);
  void state().chooseHomeThinking('max');
  await clock.advance(3000);
  expect(state().homeDefault).toMatchObject({ model: { modelId: 'hanhai-max' }, thinkingLevel: 'max', status: 'ready' });
});

it('has nothing to say of a choice that the computer has already', async () => {
  const { phone } = await connectedPhone();
  const { state } = phone;
  await phone.finish(state().loadAgentCatalog());
  await phone.finish(state().refreshHomeModel());
  const { model, revision } = state().homeDefault;
  if (model === null) throw new Error('no model');
  const choice = { model, thinkingLevel: 'low', revision };
  await phone.answer(phone.services().computer.send((calls) => calls.putWorkspaceHomeDefault(state().currentWorkspacePath, choice)));
  await phone.finish(state().chooseHomeThinking('low'));
  expect(state().homeDefault).toMatchObject({ thinkingLevel: 'low', status: 'ready', error: null });
});
