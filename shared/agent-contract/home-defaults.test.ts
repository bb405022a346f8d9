/*
 * Pins down how a thinking level is chosen, how a written default model is matched to the models
 * on offer, and whose word on a model's levels counts. The tables run through two helpers,
 * foundFor and levelsFor, which press each result into a short string, so that a case fits on one
 * line. The model list and the definition are shared by the cases and not changed by them.
 */
import { expect, it } from 'vitest';
import { resolveHomeDefaultModel, resolveHomeThinkingLevel, thinkingForHomeModelPick } from './home-defaults';
import { resolveThinkingCapabilities } from './runtime-capabilities';

it('finds a thinking level that the model has', () => {
  // Without a request the strongest level wins, and "off" passes although the list lacks it.
  expect([null, 'off', 'low'].map((level) => resolveHomeThinkingLevel(level, ['high', 'low']))).toEqual(['high', 'off', 'low']);
  expect(resolveHomeThinkingLevel(null, [])).toBe('off');
  expect(() => resolveHomeThinkingLevel('medium', ['low', 'high'])).toThrow('工作区首页默认推理档不可用，请重新选择');
  // Being listed by the model is not enough: "turbo" is no level of the app's own scale.
  expect(() => resolveHomeThinkingLevel('turbo', ['turbo'])).toThrow('默认推理档不可用');
  expect(['xhigh', 'low', 'off'].map((level) => thinkingForHomeModelPick(level, ['low', 'medium']))).toEqual(['medium', 'low', 'off']);
});

const models = ['a/big', 'b/big', 'dedide/small', 'b/small', 'c/org/large', 'c/solo'].map((name) => {
  // Only the first part is the provider: "c/org/large" becomes provider "c" with model
  // "org/large".
  const [providerId = '', ...modelId] = name.split('/');
  return { providerId, modelId: modelId.join('/') };
});
const foundFor = (defaultModel: unknown) => {
  const found = resolveHomeDefaultModel({ dedide: { defaultModel, defaultThinkingLevel: ' high ' } }, models);
  return found.status === 'error' ? found.code : found.model && `${found.model.providerId}/${found.model.modelId}`;
};

// "small" exists under two providers and dedide's wins, while "big" exists under a and b and stays
// unresolved. "org/large" fits no provider "org" and is then found as a bare model name.
it.each([
  [' a/big ', 'a/big'],
  ['c/org/large', 'c/org/large'],
  ['org/large', 'c/org/large'],
  ['small', 'dedide/small'],
  ['solo', 'c/solo'],
  ['big', 'defaults.unresolved'],
  ['a/none', 'defaults.unresolved'],
  ['', null],
  [undefined, null],
  [7, 'defaults.invalid'],
  ['a b', 'defaults.invalid'],
  ['/a', 'defaults.invalid'],
  ['a/', 'defaults.invalid'],
])('reads the default model %j as %s', (written, found) => {
  expect(foundFor(written)).toBe(found);
});

it('trusts what the computer says of the running session, else what is surely known of the model', () => {
  const model = { providerId: 'a', modelId: 'big' };
  const told = { sessionId: 's', source: 'native', model, thinkingLevels: ['max', 'low'] };
  const capabilities = { vision: false, reasoningLevels: ['high', 'turbo'], contextLimit: 1 };
  const definition = { ...model, label: 'Big', capabilities, capabilitySource: 'explicit' } as const;
  // Passing undefined also takes the default, so the last case below still has the definition.
  const levelsFor = (runtime: unknown, known: typeof definition | undefined = definition) => {
    const { source, levels } = resolveThinkingCapabilities({ sessionId: 's', model, runtime, definition: known });
    return [source, ...levels].join(' ');
  };
  // Levels come out from weakest to strongest. One unknown level in the session's own report
  // yields "unknown", whereas the definition merely loses its "turbo".
  expect([
    levelsFor(told),
    levelsFor({ ...told, thinkingLevels: ['low', 'turbo'] }),
    levelsFor({ ...told, sessionId: 'other' }),
    levelsFor(null, { ...definition, thinkingUnverified: true } as never),
    levelsFor(null, undefined),
  ]).toEqual(['native low max', 'unknown', 'definition high', 'unknown', 'definition high']);
});
