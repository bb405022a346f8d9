// What an app lets others open in it, as its manifest declares it, and whether a link fits that. A declaration with a fault leaves
// its sentence in `errors`, and then no action of the app can be opened.
import { fieldsOf, hasOnly, isRecord, isText, isWholeUpTo, listOf, textOr } from '../../lib/json';
import { type AppDeepLink, CONTROL, demand, isActionName, isParamName, isParamValue, parseAppDeepLink } from './app-deep-link';
import { validAppId } from './app-id';

interface ParamRule {
  readonly type: 'string';
  readonly description?: string;
  readonly enum?: readonly string[];
  readonly minLength?: number;
  readonly maxLength?: number;
}

interface ParamRules {
  readonly type: 'object';
  readonly properties: Readonly<Record<string, ParamRule>>;
  readonly required: readonly string[];
  /**
   * True unless the manifest says false.
   */
  readonly additionalProperties: boolean;
}

interface ViewPage {
  readonly id: string;
  readonly description: string;
}

export interface AppLinkAction {
  readonly action: string;
  readonly description: string;
  readonly params: ParamRules;
  /** Of the action "view" only. */
  readonly pages: readonly ViewPage[];
  /** Canonical links. */
  readonly examples: readonly string[];
}

export interface AppLinkContract {
  readonly version: 1;
  readonly appId: string;
  readonly actions: readonly AppLinkAction[];
  /**
   * Entries of the manifest's list that are plain text; they are not read as actions and cannot be
   * opened by a link.
   */
  readonly legacyInteractions: readonly string[];
  /**
   * One sentence here closes every action, including those that were read without a fault.
   */
  readonly errors: readonly string[];
}

interface AppLinkResolution {
  readonly action: AppLinkAction | null;
  /** Why the app opens without its action. */
  readonly fallback?: 'invalid_contract' | 'undeclared_action' | 'invalid_params';
  readonly reason?: string;
}

const LONGEST_VALUE = 4096;
const isLength = isWholeUpTo(LONGEST_VALUE);
const isWords = (value: unknown): value is string => isText(value) && value.trim() !== '';
/**
 * Keeps the first of equal values and their order: "new", "new", "old" becomes "new", "old".
 */
const once = <Value>(values: readonly Value[]): readonly Value[] => [...new Set(values)];

/**
 * Collects faults instead of throwing: each entry is read on its own, so a bad one adds its
 * sentence and the next is still read. A manifest that declares nothing gives no actions and no
 * errors.
 */
export function readAppLinkContract(manifest: unknown): AppLinkContract {
  const { id, sysapp } = fieldsOf(manifest);
  const { interactions } = fieldsOf(sysapp);
  const appId = textOr(id, '');
  const actions: AppLinkAction[] = [];
  const errors: string[] = [];
  // Undefined and null count as no declaration, so only another value that is no list is a fault.
  if (interactions !== undefined && interactions !== null && !Array.isArray(interactions))
    errors.push('sysapp.interactions must be an array');
  // Shared by all entries, because a duplicate name can only be seen across them.
  const declared = new Set<string>();
  const entries = listOf(interactions);
  for (const entry of entries) {
    if (isText(entry)) continue;
    try {
      actions.push(readAction(appId, entry, declared));
    } catch (error) {
      errors.push(error instanceof Error ? error.message : 'Invalid action declaration');
    }
  }
  return { version: 1, appId, actions, legacyInteractions: entries.filter(isText), errors };
}

/**
 * Each demand throws its sentence, so an entry reports its first fault only. The examples come
 * last because they are checked against the rules read just before.
 */
function readAction(appId: string, entry: unknown, declared: Set<string>): AppLinkAction {
  demand(validAppId(appId), 'Invalid app id');
  const { action, description, pages, params, examples } = fieldsOf(entry);
  demand(isActionName(action), 'Action objects need a valid action name');
  demand(!declared.has(action), `Duplicate action: ${action}`);
  // Noted before the remaining checks, so a second entry of this name is a duplicate even if the
  // first one fails further down.
  declared.add(action);
  demand(isWords(description), `${action}: description is required`);
  const isView = action === 'view';
  demand(isView || pages === undefined || (Array.isArray(pages) && pages.length === 0), 'Only view declares standard pages');
  const views = isView ? readPages(pages) : [];
  // Null marks an action that is no view and gets no page parameter added.
  const rules = readRules(params, isView ? views.map(({ id }) => id) : null);
  demand(Array.isArray(examples) && examples.length > 0 && examples.every(isText), `${action}: examples must be a nonempty link list`);
  // An example must be a link that this very action would accept. What is kept is its canonical
  // form, so "?select=row-1&page=a" is stored as "?page=a&select=row-1".
  const links = examples.map((example: unknown) => {
    const link = parseAppDeepLink(example);
    demand(
      link !== null && link.appId === appId && link.action === action,
      `${action}: example targets another app/action or is malformed`,
    );
    const fault = faultOf(link.params, rules);
    demand(fault === null, `${action}: example ${fault ?? ''}`);
    return link.href;
  });
  return { action, description: description.trim(), params: rules, pages: views, examples: links };
}

function readPages(pages: unknown): readonly ViewPage[] {
  demand(Array.isArray(pages) && pages.length > 0, 'view.pages must be a nonempty list');
  const seen = new Set<string>();
  return pages.map((page: unknown) => {
    const { id, description } = fieldsOf(page);
    // Flat means without slashes of either kind, and without spaces at the ends.
    const isFlat = isText(id) && id !== '' && id.length <= 128 && id.trim() === id && !/[\\/]/.test(id) && !CONTROL.test(id);
    demand(isFlat && isWords(description), 'Each view page needs a flat id and description');
    demand(!seen.has(id), `Duplicate view page: ${id}`);
    seen.add(id);
    return { id, description };
  });
}

/** `pages`: those of a view, which every link to it names. */
function readRules(params: unknown, pages: readonly string[] | null): ParamRules {
  const { type, properties, required, additionalProperties } = fieldsOf(params);
  demand(isRecord(params) && type === 'object' && (properties === undefined || isRecord(properties)), 'params must be an object schema');
  const known = ['type', 'properties', 'required', 'additionalProperties', 'description'];
  demand(hasOnly(params, known), 'Unsupported params schema field');
  demand(additionalProperties === undefined || typeof additionalProperties === 'boolean', 'additionalProperties must be boolean');
  // A map holds declared names only. In a plain object, a required "toString" would seem declared
  // because every object inherits it.
  const rules = new Map(Object.keys(fieldsOf(properties)).map((name) => [name, readRule(name, fieldsOf(properties)[name])]));
  demand(required === undefined || (Array.isArray(required) && required.every(isText)), 'required must be a string list');
  let names: readonly string[] = listOf(required).filter(isText);
  // A view gets its page parameter from its list of pages, whether or not the manifest declares
  // one.
  if (pages !== null) {
    const page = rules.get('page');
    const named = page?.enum;
    // Both lists are free of duplicates by now, so equal length and inclusion mean the same set.
    // The order may differ.
    demand(
      named === undefined || (named.length === pages.length && pages.every((id) => named.includes(id))),
      'view page enum must match pages',
    );
    // The declared description and length bounds survive, while the choices take the order of the
    // pages.
    rules.set('page', { ...page, type: 'string', enum: pages });
    // Free text unless the manifest sets its own rule for it.
    if (!rules.has('select')) rules.set('select', { type: 'string' });
    // May repeat a name the manifest already requires; the duplicate goes when the result is
    // built.
    names = [...names, 'page'];
  }
  // Has to follow the additions for a view, or its "page" could count as undeclared.
  demand(
    names.every((name) => rules.has(name)),
    'required names an undeclared parameter',
  );
  // Plain assignment works for every name here, because readRule has already refused "__proto__".
  const own: Record<string, ParamRule> = {};
  rules.forEach((rule, name) => {
    own[name] = rule;
  });
  return { type, properties: own, required: once(names), additionalProperties: additionalProperties !== false };
}

/**
 * Accepts a narrow schema for text and refuses any other field, so that no declared restriction
 * goes unheeded.
 */
function readRule(name: string, value: unknown): ParamRule {
  const rule = fieldsOf(value);
  const { type, description, enum: choices, minLength, maxLength } = rule;
  demand(isParamName(name) && type === 'string', `Parameter ${name} must declare type:string`);
  demand(
    hasOnly(rule, ['type', 'description', 'enum', 'minLength', 'maxLength']),
    `Parameter ${name}: use string/enum/length schema; domain validation belongs in the handler`,
  );
  demand(description === undefined || isText(description), `Parameter ${name} description must be text`);
  // A longer choice could never be given, since values end at the same length.
  const isChoice = (choice: unknown) => isText(choice) && choice.length <= LONGEST_VALUE;
  demand(
    choices === undefined || (Array.isArray(choices) && choices.length > 0 && choices.every(isChoice)),
    `Parameter ${name} enum must contain strings`,
  );
  demand(minLength === undefined || isLength(minLength), `Parameter ${name} minLength is invalid`);
  demand(maxLength === undefined || isLength(maxLength), `Parameter ${name} maxLength is invalid`);
  // A missing bound counts as 0 or 4096, so a minimum of 5 with a maximum of 4 is refused, and
  // equal bounds are fine.
  demand((minLength ?? 0) <= (maxLength ?? LONGEST_VALUE), `Parameter ${name} has inverted length bounds`);
  return {
    type,
    ...(description === undefined ? {} : { description }),
    ...(choices === undefined ? {} : { enum: once(choices as readonly string[]) }),
    ...(minLength === undefined ? {} : { minLength }),
    ...(maxLength === undefined ? {} : { maxLength }),
  };
}

/** Null when the parameters are what the action takes. */
function faultOf(params: Readonly<Record<string, string>>, { properties, required, additionalProperties }: ParamRules): string | null {
  // Own names only, so an inherited "toString" does not pass for a given parameter.
  const given = Object.keys(params);
  // Looked for before any value is checked, so a missing parameter is reported ahead of an invalid
  // one.
  const missing = required.find((name) => !given.includes(name));
  if (missing !== undefined) return `Missing parameter: ${missing}`;
  const declared = Object.keys(properties);
  for (const name of given) {
    const value = params[name];
    if (!isParamName(name) || !isParamValue(value)) return `Invalid parameter: ${name}`;
    // The list of declared names guards the lookup: properties["toString"] alone would find the
    // inherited function and take it for a rule.
    const rule = declared.includes(name) ? properties[name] : undefined;
    if (rule === undefined && !additionalProperties) return `Unknown parameter: ${name}`;
    // An undeclared parameter that is allowed has no rule and meets just the general bounds, 0 to
    // 4096.
    const { enum: choices, minLength = 0, maxLength = LONGEST_VALUE } = rule ?? {};
    // Choices and length bounds apply together, so a listed value can still fail for its length.
    if (choices !== undefined && !choices.includes(value)) return `Unsupported value for ${name}`;
    if (value.length < minLength || value.length > maxLength) return `Invalid length for ${name}`;
  }
  return null;
}

/**
 * Whatever does not fit gives a null action with the cause, instead of an exception. The contract
 * comes first, then the name of the action, then its parameters.
 */
export function resolveAppDeepLink({ appId, action, params }: AppDeepLink, contract: AppLinkContract): AppLinkResolution {
  // A link without an action asks only for the app, so this is no fallback, even when the contract
  // has faults.
  if (action === null) return { action: null };
  // A declaration's fault is named ahead of a mismatch of the apps.
  if (contract.errors.length > 0 || contract.appId !== appId)
    return { action: null, fallback: 'invalid_contract', reason: contract.errors[0] ?? 'App identity mismatch' };
  const declared = contract.actions.find((one) => one.action === action);
  if (declared === undefined) return { action: null, fallback: 'undeclared_action' };
  const fault = faultOf(params, declared.params);
  return fault === null ? { action: declared } : { action: null, fallback: 'invalid_params', reason: fault };
}
