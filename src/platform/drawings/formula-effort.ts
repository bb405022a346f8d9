/** What a formula takes beside its letters, in elements of a page: here it is a whole page. */
export const FORMULA_EFFORT = 60;
