import { capText } from '../../../lib/cut-text';
import { clock } from '../clock';
import { LONGEST_SAID, type ScreenReader } from './port';

/** A place that is new with its words is not read, only one whose words change. */
const SPEAKS_AFTER_MS = 100;
/** By then it is heard, and whoever reads on to the end of the page does not come upon it. */
const FORGETS_AFTER_MS = 1000;

/** Beside the pages, where no dialog silences it, and closed: what is said stands in the page once. */
function makePlace(): HTMLElement {
  const host = document.body.appendChild(document.createElement('div'));
  host.style.cssText = 'position:absolute;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)';
  const place = document.createElement('div');
  place.setAttribute('aria-live', 'polite');
  host.attachShadow({ mode: 'closed' }).append(place);
  return place;
}

let place: HTMLElement | undefined;
let stop = () => {};

export const screenReader: ScreenReader = {
  say(text) {
    stop();
    const speaker = (place ??= makePlace());
    speaker.textContent = '';
    stop = clock.schedule(() => {
      speaker.textContent = capText(text, LONGEST_SAID);
      stop = clock.schedule(() => {
        speaker.textContent = '';
      }, FORGETS_AFTER_MS);
    }, SPEAKS_AFTER_MS);
  },
};
