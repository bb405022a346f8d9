/** For what can be held: the phone has no menu of its own for that. */
export const holdable = {};
