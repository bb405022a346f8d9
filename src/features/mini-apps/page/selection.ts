// The app's own entries in the menu over selected text. The menu is the phone's, so a pick comes back from there, and by then nothing
// is selected any more: the page keeps the last selection until its user touches it again.
import { fieldsOf, isText, listOf } from '../../../../lib/json';
import { ask, documentId, type BridgeReply } from './line';

interface Selected {
  readonly text: string;
  readonly context: unknown;
}

/** One entry that was tapped; the phone hands it back to have it carried out. */
interface Pick extends Selected {
  readonly key: string;
  readonly ticket: number;
}

const MOST_ENTRIES = 6;
const LONGEST_LABEL = 40;
const LONGEST_TEXT = 16_000;
const LONGEST_CONTEXT = 8192;

let registration = 0;
let lastTicket = 0;
/** The app's own keys by those that the phone sees. */
let keys: ReadonlyMap<string, string> = new Map();
let handler: ((picked: Selected & { readonly key: string }) => unknown) | undefined;
/** What the app calls selected where the browser knows of nothing. */
let named: Selected | undefined;
let lastSelected = '';
let pick: Pick | undefined;

const isSelected = (text: unknown): text is string => isText(text) && text.trim() !== '' && text.length <= LONGEST_TEXT;
const selectedNow = () => String(document.getSelection() ?? '');

document.addEventListener('selectionchange', () => {
  const text = selectedNow();
  if (text.trim() !== '') lastSelected = text;
});
document.addEventListener(
  'touchstart',
  () => {
    lastSelected = '';
  },
  { capture: true, passive: true },
);

export function setSelectionContext(value?: unknown): void {
  const { text, context = null } = fieldsOf(value);
  if (!isSelected(text)) {
    named = undefined;
    return;
  }
  const copy = JSON.stringify(context);
  if (copy.length > LONGEST_CONTEXT) throw new Error('selection_context_too_large');
  named = { text, context: JSON.parse(copy) as unknown };
}

export function setSelectionMenu(items: unknown, onPick?: unknown): Promise<BridgeReply> {
  const refusal = new Error('invalid_selection_menu');
  if (!Array.isArray(items) || items.length > MOST_ENTRIES) return Promise.reject(refusal);
  const prefix = `orvoSelection_${documentId}_${++registration}_`;
  const own = new Map<string, string>();
  const entries = listOf(items).map((item) => {
    const { key, label } = fieldsOf(item);
    const isEntry = isText(key) && /^[\w-]{1,48}$/.test(key) && isText(label) && label.trim() !== '' && label.length <= LONGEST_LABEL;
    if (!isEntry || own.has(prefix + key)) throw refusal;
    own.set(prefix + key, key);
    return { key: prefix + key, label };
  });
  keys = own;
  handler = typeof onPick === 'function' ? (onPick as typeof handler) : undefined;
  named = pick = undefined;
  return ask('setSelectionMenu', { items: entries });
}

function capture(key: string): Pick | null {
  if (!keys.has(key) || handler === undefined) return null;
  const text = [selectedNow(), lastSelected].find((one) => one.trim() !== '');
  const selected = text === undefined ? named : { text, context: null };
  if (selected === undefined || !isSelected(selected.text)) return null;
  pick = { key, ...selected, ticket: ++lastTicket };
  return pick;
}

function invoke(told: unknown): void {
  const { key, ticket } = fieldsOf(told);
  const own = pick === undefined ? undefined : keys.get(pick.key);
  if (pick === undefined || own === undefined || pick.key !== key || pick.ticket !== ticket) return;
  const { text, context } = pick;
  named = pick = undefined;
  handler?.({ key: own, text, context });
}

function deactivate(): void {
  named = pick = undefined;
  lastSelected = '';
}

export function startSelection(): void {
  Object.assign(window, {
    __orvoSelectionMenuCapture: capture,
    __orvoSelectionMenuInvoke: invoke,
    __orvoSelectionMenuDeactivate: deactivate,
  });
}
