/*
 * Follows a link from its text to the action it opens. The first group checks the canonical form
 * and the limits for writing links. The second reads contracts from small manifests, one sound and
 * many with a single fault, and resolves links against them. Its cases vary two declarations: a
 * view, which is open to further parameters, and an action that takes one required text and
 * nothing else.
 */
import { describe, expect, it } from 'vitest';
import { buildAppDeepLink, parseAppDeepLink } from './app-deep-link';
import { readAppLinkContract, resolveAppDeepLink } from './app-link-contract';

describe('links to apps', () => {
  // Undefined stands for a refused link. Those accepted show the canonical form: the scheme in
  // lower case, parameters sorted by name, "+" read as a space and written as "%20", a bare "x" as
  // "x=", and no slash without an action.
  it.each([
    ['orvo-app://tea-timer', 'orvo-app://tea-timer'],
    ['ORVO-APP://Tea', 'orvo-app://Tea'],
    ['orvo-app://tea/start?b=2&a=x+y', 'orvo-app://tea/start?a=x%20y&b=2'],
    ['orvo-app://tea/%E7%BB%BF?x', 'orvo-app://tea/%E7%BB%BF?x='],
    ['orvo-app://tea/', 'orvo-app://tea'],
    ['orvo-app://tea?x=1', undefined],
    ['orvo-app://tea/a%2Fb', undefined],
    ['orvo-app://tea/%zz', undefined],
    ['orvo-app://tea/a/../b', undefined],
    ['orvo-app://tea/a?x=1&x=2', undefined],
    ['orvo-app://tea/a?__proto__=1', undefined],
    ['orvo-app://tea/a#b', undefined],
    ['orvo-app://-tea', undefined],
  ])('%s', (text, href) => {
    expect(parseAppDeepLink(text)?.href).toBe(href);
  });

  it('refuses to write what it could not read', () => {
    // Without an action no parameter is allowed, just as the parser refuses "?x=1" straight after
    // the app's id.
    expect(() => buildAppDeepLink('tea', null, { x: '1' })).toThrow('Invalid application parameters');
    // One character more than a value may have.
    expect(() => buildAppDeepLink('tea', 'a', { x: 'y'.repeat(4097) })).toThrow('Invalid application parameter');
  });
});

describe('what an app lets others open', () => {
  // Leaves out "page" and "select" and repeats a choice, so that the reader has to add the former
  // and remove the latter.
  const view = {
    action: 'view',
    description: ' Shows a page ',
    pages: [
      { id: 'b', description: 'Second' },
      { id: 'a', description: 'First' },
    ],
    params: { type: 'object', properties: { filter: { type: 'string', enum: ['new', 'new', 'old'], maxLength: 3 } } },
    examples: ['orvo-app://tea/view?select=row-1&page=a'],
  };
  const add = {
    action: 'note/add',
    description: 'Writes a line',
    params: { type: 'object', properties: { text: { type: 'string', minLength: 1 } }, required: ['text'], additionalProperties: false },
    examples: ['orvo-app://tea/note/add?text=x'],
  };
  // Puts the entries into a manifest whose id matches the examples' links.
  const read = (...interactions: readonly unknown[]) => readAppLinkContract({ id: 'tea', sysapp: { interactions } });

  it('reads actions, and gives every view its page and what may be marked in it', () => {
    const { actions, legacyInteractions, errors } = read('share', view, add);
    expect([legacyInteractions, errors]).toEqual([['share'], []]);
    // The pages keep their order, b before a, and so do the choices made from them. The spaces
    // around the action's description are gone.
    expect(actions[0]).toEqual({
      ...view,
      description: 'Shows a page',
      params: {
        type: 'object',
        properties: {
          filter: { type: 'string', enum: ['new', 'old'], maxLength: 3 },
          page: { type: 'string', enum: ['b', 'a'] },
          select: { type: 'string' },
        },
        required: ['page'],
        additionalProperties: true,
      },
      examples: ['orvo-app://tea/view?page=a&select=row-1'],
    });
    // Even null gives an empty contract instead of an exception.
    expect(readAppLinkContract(null)).toEqual({ version: 1, appId: '', actions: [], legacyInteractions: [], errors: [] });
  });

  // The rules with "__proto__" come from JSON.parse because it makes an own property of that name,
  // where an object literal would set the prototype instead.
  it.each<[unknown, string]>([
    [7, 'Action objects need a valid action name'],
    [{ ...add, action: '__proto__/..' }, 'Action objects need a valid action name'],
    [{ ...add, description: ' ' }, 'note/add: description is required'],
    [{ ...add, pages: view.pages }, 'Only view declares standard pages'],
    [{ ...view, pages: [] }, 'view.pages must be a nonempty list'],
    [{ ...view, pages: [view.pages[0], view.pages[0]] }, 'Duplicate view page: b'],
    [{ ...add, params: { type: 'object', properties: { n: { type: 'number' } } } }, 'Parameter n must declare type:string'],
    [
      { ...add, params: JSON.parse('{"type":"object","properties":{"__proto__":{"type":"string"}}}') },
      'Parameter __proto__ must declare type:string',
    ],
    [{ ...add, params: { type: 'object', required: ['toString'] } }, 'required names an undeclared parameter'],
    [
      { ...add, params: { type: 'object', properties: { n: { type: 'string', minLength: 5, maxLength: 4 } } } },
      'Parameter n has inverted length bounds',
    ],
    [{ ...add, examples: ['orvo-app://other/note/add?text=x'] }, 'note/add: example targets another app/action or is malformed'],
    [{ ...add, examples: ['orvo-app://tea/note/add'] }, 'note/add: example Missing parameter: text'],
  ])('says what is wrong with %j', (entry, sentence) => {
    // Exactly one sentence for each entry, as reading it stops at the first fault.
    expect(read(entry)).toMatchObject({ actions: [], errors: [sentence] });
  });

  // The view accepts "toString" as an ordinary extra parameter, while the closed action refuses it
  // as unknown. Neither a link without an action nor an undeclared action gives a reason.
  it.each([
    ['orvo-app://tea', undefined, undefined],
    ['orvo-app://tea/view?page=a', 'view', undefined],
    ['orvo-app://tea/view?page=c', undefined, 'Unsupported value for page'],
    ['orvo-app://tea/view?page=a&toString=1', 'view', undefined],
    ['orvo-app://tea/note/add?text=', undefined, 'Invalid length for text'],
    ['orvo-app://tea/note/add?text=x&toString=1', undefined, 'Unknown parameter: toString'],
    ['orvo-app://tea/other', undefined, undefined],
    ['orvo-app://coffee/view?page=a', undefined, 'App identity mismatch'],
  ])('%s', (href, action, reason) => {
    const link = parseAppDeepLink(href);
    const found = link && resolveAppDeepLink(link, read(view, add));
    expect([found?.action?.action, found?.reason]).toEqual([action, reason]);
  });

  // The first of the two views is sound and would accept this link, yet the duplicate behind it
  // closes the whole contract.
  it('opens no action of an app whose declarations have a fault', () => {
    const link = parseAppDeepLink('orvo-app://tea/view?page=a');
    expect(link && resolveAppDeepLink(link, read(view, view))).toEqual({
      action: null,
      fallback: 'invalid_contract',
      reason: 'Duplicate action: view',
    });
  });
});
