/*
 * Checks the decoders of mobile sync replies against the samples from `mobile-sync-replies`. A
 * sound reply must come out equal to itself, minus fields unknown to the contract. Nearly all
 * refusals start from a sound sample and change one field through `but`, so a failing case points
 * at one rule. The last test covers the negotiation of capabilities, which works on plain flags
 * and needs no reply.
 */
import { expect, it } from 'vitest';
import { decodeMobileBootstrap, negotiateBootstrapCapabilities } from '../../shared/agent-contract/mobile-sync/bootstrap';
import { decodeMobileCatalogDisplay, decodeMobileModels, decodeMobileProviders } from '../../shared/agent-contract/mobile-sync/catalog';
import { decodeMobileMessages } from '../../shared/agent-contract/mobile-sync/messages';
import { decodeMobileSessions } from '../../shared/agent-contract/mobile-sync/sessions';
import { bootstrap, messageChanges, messages, models, providers, sessionChanges, sessions } from './mobile-sync-replies';

/** A copy in which the field at a dotted path has another value; undefined removes it. */
function but(reply: unknown, path: string, value: unknown): unknown {
  // The samples share constants such as `owner` and `readCut`. Writing into them directly would
  // leak one case's change into the others, so the change goes into a JSON copy, where even shared
  // parts become separate objects.
  const copy = JSON.parse(JSON.stringify(reply)) as Record<string, unknown>;
  const names = path.split('.');
  const last = names.pop() ?? '';
  let holder = copy;
  // Array indexes serve as names too: `sync.tracked.0.exists` walks through `sync`, `tracked` and
  // element "0", and then sets `exists`. All but the last name must already exist in the reply.
  for (const name of names) holder = holder[name] as Record<string, unknown>;
  holder[last] = value;
  // The second round through JSON is what removes a field set to undefined, since `JSON.stringify`
  // omits such keys. Without it the key would still be present.
  return JSON.parse(JSON.stringify(copy));
}

it('takes sound replies as they are, without the fields that the contract does not know', () => {
  const all = [
    [decodeMobileBootstrap, bootstrap()],
    [decodeMobileModels, models()],
    [decodeMobileProviders, providers()],
    [decodeMobileSessions, sessions()],
    [decodeMobileSessions, sessionChanges()],
    [decodeMobileMessages, messages()],
    [decodeMobileMessages, messageChanges()],
  ] as const;
  for (const [decode, reply] of all) {
    // `toStrictEqual` also tells a missing key from one that is undefined, so a decoder may not
    // fill absent fields with undefined.
    expect(decode(reply)).toStrictEqual(reply);
    expect(decode({ ...reply, later: 1 })).toStrictEqual(reply);
  }
  // The sample's own profile survives the equality check above, while another value is dropped
  // without refusing the whole reply.
  expect(decodeMobileBootstrap({ ...bootstrap(), workHistoryProfile: 'v2' })).not.toHaveProperty('workHistoryProfile');
  const { page } = decodeMobileMessages(messages()) as Extract<ReturnType<typeof decodeMobileMessages>, { page: unknown }>;
  // The sample holds these as two separate, equal objects. The decoder must hand back one object
  // for both, which an equality check would not notice.
  expect(page.view.items[2]?.message).toBe(page.messages[2]);
});

it('keeps a hostile key as a plain field', () => {
  // `JSON.parse` makes `__proto__` an own property, whereas in an object literal it would set the
  // prototype. That is why the key is spliced into the text, before the first "title".
  const reply = JSON.parse(JSON.stringify(sessions(1)).replace('"title"', '"__proto__":{"busy":1},"title"')) as unknown;
  const { sessions: listed } = decodeMobileSessions(reply) as Extract<ReturnType<typeof decodeMobileSessions>, { sessions: unknown }>;
  // A decoder that copied fields by plain assignment would change the prototype and lose the key,
  // so both sides are checked.
  expect(Object.hasOwn(listed[0] ?? {}, '__proto__')).toBe(true);
  expect(Object.getPrototypeOf(listed[0])).toBe(Object.prototype);
});

const text513 = 'x'.repeat(513);
type Decoder = (reply: unknown) => unknown;

it.each<[string, Decoder, unknown, string]>([
  ['an engine without mobile sync', decodeMobileBootstrap, {}, 'mobile_sync_unsupported'],
  ['a modern field without a version', decodeMobileBootstrap, { owner: {} }, 'mobile_sync_shape'],
  ['a later version', decodeMobileSessions, but(sessions(), 'version', 2), 'mobile_sync_version'],
  ['no object', decodeMobileModels, [], 'mobile_sync_shape'],
])('refuses %s', (_, decode, reply, code) => {
  expect(() => decode(reply)).toThrow(expect.objectContaining({ name: 'MobileSyncContractError', code }));
});

// Many of these values would be fine alone and are wrong only beside another field. The sample's
// read cut is at 40, so an observed head of 39 lies behind it; `window.count` 2 contradicts three
// listed sessions; `models-2` differs from the `models-3` of the content head; and a removed `m2`
// is also among the changed items.
it.each<[string, unknown, Decoder, unknown]>([
  ['sync.observedHead.seq', 39, decodeMobileBootstrap, bootstrap()],
  ['sync.readCut.boot', 'another', decodeMobileBootstrap, bootstrap()],
  ['sync.tracked.0.exists', false, decodeMobileBootstrap, bootstrap()],
  ['sync.tracked.1.sessionId', 's0', decodeMobileBootstrap, bootstrap()],
  ['sync.active.window.limit', 201, decodeMobileBootstrap, bootstrap()],
  ['sync.active.window.anchor', undefined, decodeMobileBootstrap, bootstrap()],
  ['sync.active.resetReason', null, decodeMobileBootstrap, bootstrap()],
  ['contentHead.sessions', text513, decodeMobileBootstrap, bootstrap()],
  ['defaults.catalogVersion', 'models-2', decodeMobileCatalogDisplay, bootstrap()],
  ['defaults', { status: 'unset', thinkingLevel: null }, decodeMobileCatalogDisplay, bootstrap()],
  ['providers.0.models', [], decodeMobileCatalogDisplay, bootstrap()],
  ['models.0.maxContextWindow', 0, decodeMobileModels, models()],
  ['status', 'notModified', decodeMobileModels, models()],
  ['nextCursor', 'c2', decodeMobileSessions, sessions()],
  ['window.count', 2, decodeMobileSessions, sessions()],
  ['removed', ['s1'], decodeMobileSessions, sessions()],
  ['aux.active', undefined, decodeMobileSessions, sessions()],
  ['removed', [], decodeMobileSessions, sessionChanges()],
  ['page.view.items.1.message.parts.0.text', 'another', decodeMobileMessages, messages()],
  ['page.view.items.1.message.model', undefined, decodeMobileMessages, messages()],
  ['page.messages.1.id', 'm0', decodeMobileMessages, messages()],
  ['page.view.range.total', 4, decodeMobileMessages, messages()],
  ['page.busy', false, decodeMobileMessages, messages()],
  ['window.limit', 2, decodeMobileMessages, messages()],
  ['aux.active.sessionId', 's2', decodeMobileMessages, messages()],
  ['resetReason', 'anchor_stale', decodeMobileMessages, messageChanges()],
  ['changes.extras.busy', false, decodeMobileMessages, messageChanges()],
  ['changes.removed', ['m2'], decodeMobileMessages, messageChanges()],
  ['changes.view.items', [], decodeMobileMessages, messageChanges()],
])('refuses a reply that is sound but for %s = %j', (path, value, decode, reply) => {
  // A string given to `toThrow` is looked for in the error's message, so the message must contain
  // the code as well.
  expect(() => decode(but(reply, path, value))).toThrow('mobile_sync_shape');
});

it('uses only those abilities whose prerequisite every participant declares', () => {
  const wanted = { conditionalReads: true, listChanges: true, viewChanges: false, thinEvents: true };
  expect(negotiateBootstrapCapabilities(wanted)).toBe(wanted);
  const able = { readCutPrefix: true, logEpoch: true };
  // Names, for each prerequisite, the participants that must declare it. The cloud is in neither
  // list, so its silence costs nothing here; the last call leaves the lists out and gets the
  // defaults.
  const both = { readCutPrefix: ['phone', 'pc'], logEpoch: ['phone', 'pc'] } as const;
  // The computer denies `readCutPrefix`, which takes away `conditionalReads` and `listChanges`.
  // `thinEvents` stays because both declare `logEpoch`, and `viewChanges` was not wanted to begin
  // with.
  expect(negotiateBootstrapCapabilities(wanted, { phone: able, pc: { ...able, readCutPrefix: false } }, both)).toEqual({
    ...wanted,
    conditionalReads: false,
    listChanges: false,
  });
  // Without a say of its own the cloud has a veto on read cuts, and none on the log's epochs.
  expect(negotiateBootstrapCapabilities(wanted, { phone: able, pc: able })).toMatchObject({ listChanges: false, thinEvents: true });
});
