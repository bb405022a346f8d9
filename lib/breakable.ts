/** Of scripts without blanks between words: where a line may end is looked up in a dictionary. */
const ENDLESS = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]{200}/g;

/** To find the end of a line within one endless word takes ever longer the longer it is: here it may end now and then. */
export const breakable = (text: string): string => text.replace(ENDLESS, '$&\u200b');
