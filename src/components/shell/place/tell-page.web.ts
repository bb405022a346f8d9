// For users of a keyboard or a screen reader, the focus is where they are. When the focused element goes, browsers move the focus to the
// top of the document. Here it goes on
//
//   to what has come in its place, or stands after it    when a control was replaced, or is done with
//   to where it was before                               when one leaves the dialog, the page or the mini app around it
//   to the page itself, which is read with its name      when another page opens
import { clock } from '../../../platform/clock';

/** What closes may move for a moment, and what was pressed be replaced twice. */
const SETTLED_AFTER_MS = 100;

const LAYERS = 'main, [aria-modal=true]';
const FIELDS = 'input, textarea';
const CONTROLS = `a[href], button, iframe, [tabindex], ${FIELDS}`;

interface Stay {
  readonly element: HTMLElement;
  readonly layer: HTMLElement;
  /** One page may follow another in the same layer. */
  readonly page: string;
}

const app = document.title;
const page = { id: '', name: '' };
/** Where the focus is, and before that where it was in each layer behind. */
let stays: readonly Stay[] = [];
/** What has lost it to nothing, and the place in the document where that stood or stands. */
let lost: (Stay & { readonly spot: Range }) | null = null;
/** Whoever points goes on wherever they look. A screen reader presses without pointing. */
let isPointing = false;
/** There are keys. Otherwise a field would call up the phone's keyboard. */
let hasKeys = false;
let stop = () => {};

const isThere = (element: Element) => element.getClientRects().length > 0 && element.closest('[inert], [aria-hidden=true]') === null;
const isFree = (element: Element) => isThere(element) && !element.matches(':disabled');
const front = () => [...document.querySelectorAll('main')].findLast(isThere);
const isPage = ({ layer }: Stay) => layer.matches('main');
const isOpen = (stay: Stay) => isThere(stay.layer) && (!isPage(stay) || stay.page === page.id);

function beside({ layer, spot }: NonNullable<typeof lost>): HTMLElement | undefined {
  const controls = [...layer.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => control.tabIndex >= 0 && isFree(control) && (hasKeys || !control.matches(FIELDS)),
  );
  return controls.find((control) => spot.comparePoint(control, 0) > 0) ?? controls.at(-1);
}

/** Where it was in what is in front now; not in a field that its user has left for another page by hand. */
function before(): HTMLElement | undefined {
  const stay = stays.findLast(isOpen);
  const mayWrite = hasKeys || (lost !== null && !isPage(lost));
  if (stay !== undefined && isFree(stay.element) && (mayWrite || !stay.element.matches(FIELDS))) return stay.element;
  return stay?.layer ?? front();
}

function next(): HTMLElement | undefined {
  if (lost === null) return before();
  const { element } = lost;
  if (isFree(element)) return element;
  if (isThere(element) && element.ariaBusy === 'true') return undefined;
  return isOpen(lost) ? beside(lost) : before();
}

function settle(): void {
  // Who has not had it anywhere needs it nowhere.
  if (document.activeElement !== document.body || stays.length === 0) return;
  if (isPointing && lost !== null && isOpen(lost)) return;
  const element = next();
  // What was pressed is at work, and all around it waits.
  if (element === undefined) settleSoon();
  if (element?.matches('main') === true) element.ariaLabel = page.name;
  element?.focus({ preventScroll: true });
}

function settleSoon(): void {
  stop();
  stop = clock.schedule(settle, SETTLED_AFTER_MS);
}

document.addEventListener('focusin', ({ target }) => {
  lost = null;
  const layer = target instanceof HTMLElement ? target.closest<HTMLElement>(LAYERS) : null;
  if (layer === null) return;
  const at = stays.findIndex((stay) => stay.layer === layer && stay.page === page.id);
  const behind = stays.slice(0, at === -1 ? undefined : at).filter((stay) => stay.layer.isConnected);
  stays = [...behind, { element: target as HTMLElement, layer, page: page.id }];
});

document.addEventListener('focusout', ({ target, relatedTarget }) => {
  if (relatedTarget !== null || !(target instanceof HTMLElement)) return;
  const stay = stays.findLast(({ element }) => element === target);
  const spot = document.createRange();
  spot.setStartBefore(target);
  // By then one sees why.
  queueMicrotask(() => {
    // The whole window was left.
    if (document.activeElement === target) return;
    if (isFree(target) && !hasKeys) {
      // Put down on purpose, and with it the phone's keyboard.
      stays = stays.filter(({ element }) => element !== target);
      return;
    }
    lost = stay === undefined ? null : { ...stay, spot };
    settleSoon();
  });
});

document.addEventListener('keydown', ({ key }) => {
  isPointing = false;
  if (key === 'Tab') setKeys(true);
});
document.addEventListener('pointerdown', () => {
  isPointing = true;
  setKeys(false);
});
document.addEventListener(
  'click',
  ({ detail }) => {
    if (detail === 0) isPointing = false;
  },
  { capture: true },
);

/** Only then one sees where the focus is: a finger or a mouse needs no such sign. */
function setKeys(has: boolean): void {
  hasKeys = has;
  document.documentElement.toggleAttribute('data-by-key', has);
}

/** A session gets its title while one is in it, and on a slow machine a page may have the focus before its name. */
function nameFront(): void {
  const main = front();
  if (main?.ariaLabel) main.ariaLabel = page.name;
}

/** Says which page is in front: as the browser's title, and with the focus when it opens. */
export function tellPage(id: string, name: string): void {
  document.title = `${name} · ${app}`;
  const isAnother = id !== page.id;
  Object.assign(page, { id, name });
  nameFront();
  if (isAnother) settleSoon();
}
