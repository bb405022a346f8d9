/** What a formula takes beside its letters, in elements of a page. */
export const FORMULA_EFFORT = 8;
