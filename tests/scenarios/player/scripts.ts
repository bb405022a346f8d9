// Small stories of one session, told from the phone's side. What the assistant does with a prompt depends on its words.

export type Act =
  | { readonly send: string; readonly queue?: 'steer' | 'followUp' }
  | { readonly wait: number }
  /** Answers the question or the permission that is open. */
  | { readonly answer: unknown }
  /** The phone hears nothing for so long, and then reads the session again. */
  | { readonly away: number }
  /** The program on the computer ends and starts again. */
  | { readonly restart: true };

export interface PlayerScript {
  readonly about: string;
  /** An old engine tells of single messages instead of a view. */
  readonly isOld?: boolean;
  /** Some rows are told once and stand in no history: another phone does not have them. */
  readonly isTransient?: boolean;
  readonly acts: readonly Act[];
}

export const scripts: Readonly<Record<string, PlayerScript>> = {
  turn: { about: 'one prompt and what comes of it', acts: [{ send: '测试一下首页' }, { wait: 8000 }] },
  old: { about: 'the same with an engine that knows no views', isOld: true, acts: [{ send: '测试一下首页' }, { wait: 8000 }] },
  queue: {
    about: 'a second prompt waits, a third one steers the running turn',
    acts: [
      { send: '测试一下首页' },
      { wait: 900 },
      { send: '再看看购物车' },
      { wait: 500 },
      { send: '只改样式', queue: 'steer' },
      { wait: 15_000 },
    ],
  },
  questions: {
    about: 'the assistant asks for a decision and for a permission',
    acts: [
      { send: '问我' },
      { wait: 2000 },
      {
        answer: {
          answers: [
            { id: 'when', selectedOptions: ['现在'] },
            { id: 'who', selectedOptions: ['客服', '仓库'] },
          ],
        },
      },
      { wait: 3000 },
      { send: '删除临时文件' },
      { wait: 1000 },
      { answer: 'allow' },
      { wait: 4000 },
    ],
  },
  away: {
    about: 'subagents work while the phone hears nothing',
    acts: [{ send: '分头去查，一起做' }, { wait: 500 }, { away: 3000 }, { wait: 6000 }],
  },
  trouble: {
    about: 'a turn fails, and the computer starts again in the next one',
    acts: [{ send: '失败' }, { wait: 2000 }, { send: '再试一次' }, { wait: 900 }, { restart: true }, { away: 100 }, { wait: 1000 }],
  },
  gallery: {
    about: 'everything that a conversation can show',
    isTransient: true,
    acts: [
      { send: '陈列室' },
      { wait: 30_000 },
      { answer: 'allow' },
      { wait: 3000 },
      { answer: 'main' },
      { wait: 3000 },
      {
        answer: {
          answers: [
            { id: 'when', selectedOptions: ['现在'] },
            { id: 'who', selectedOptions: ['客服'] },
          ],
        },
      },
      { wait: 60_000 },
    ],
  },
};
