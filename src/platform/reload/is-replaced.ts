/** Whether another build has taken the place of this one, which then lacks what is loaded later. The phone has all of it. */
export const isReplaced = (): Promise<boolean> => Promise.resolve(false);
