import { capText, firstUnits } from '../../../../lib/cut-text';
import { showUnseen } from '../../../../lib/show-unseen';

const LONGEST = 80;
/** How many letters are looked at: others choose how long a name is. */
const LOOKED_AT = 1000;

/** More marks than any language puts on one letter: they would run across the lines above and below. */
const PILED_MARKS = /(\p{M}{4})\p{M}+/gu;

/** What others have written, in one paragraph: empty lines in it could push the buttons beside it out of reach. */
export const inOneParagraph = (text: string): string => showUnseen(text.replace(PILED_MARKS, '$1')).replaceAll(/\s+/g, ' ').trim();

/** The first name that is not empty. As anybody can choose one, characters that hide or turn text are written out, and it is cut short. */
export const personName = (...names: readonly (string | undefined)[]): string =>
  capText(inOneParagraph(firstUnits(names.find((name) => name !== undefined && name.trim() !== '')?.trim() ?? '', LOOKED_AT)), LONGEST);
