/**
 * A long run of a script that has no blanks between its words: where a line may end is looked up in a dictionary. A match ends behind a
 * whole letter with all its marks, unless it has more of them than anybody writes.
 */
const ENDLESS = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]{200,220}?(?:(?<![\u1039\u17d2])(?!\p{M})|(?<=\p{M}{20}))/gu;

/** The longer such a run is, the longer it takes to find where its lines end. So it gets places where a line may end anyway. */
export const breakable = (text: string): string => text.replace(ENDLESS, '$&\u200b');
