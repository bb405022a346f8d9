// The core in the browser. It runs before there is anything that could show it: whatever draws is in a later script.
import { tryToStart } from './try-to-start';

export const core = tryToStart();
