/** For what can be held besides with a finger: on the phone the screen reader has an action for that. */
export const holdable = (_onHold: () => void): object => ({});
