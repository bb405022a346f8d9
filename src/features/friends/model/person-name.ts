import { showUnseen } from '../../../../lib/show-unseen';

/** The first name that says something. Others choose theirs: signs that hide or turn a text are written out. */
export const personName = (...names: readonly (string | undefined)[]): string =>
  showUnseen(names.find((name) => name !== undefined && name.trim() !== '')?.trim() ?? '');
