/**
 * Of scripts without blanks between words: where a line may end is looked up in a dictionary. The end of a match is that of a letter, with
 * all its signs, unless it has more than anybody writes.
 */
const ENDLESS = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]{200,220}?(?:(?<![\u1039\u17d2])(?!\p{M})|(?<=\p{M}{20}))/gu;

/** To find the end of a line within one endless word takes ever longer the longer it is: here it may end now and then. */
export const breakable = (text: string): string => text.replace(ENDLESS, '$&\u200b');
