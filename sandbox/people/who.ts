/** The accounts of those who live in the sandbox from the start. */
export const [xiaohe, mara, zhou, jonas] = [204_811, 204_977, 205_130, 205_342] as const;
