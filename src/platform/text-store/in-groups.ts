// Storage calls in groups: what arrives while one group is on its way forms the next. So 4 writes wait for the disk once,
// 150 reads cross to the platform once, and no write overtakes an earlier one. Calls that nothing is waited for between are in one group.

/** Runs items together, one group at a time; `run` answers for each item, in their order, or does nothing of them and fails. */
export function inGroups<Item, Answer>(run: (items: readonly Item[]) => Promise<readonly Answer[]>): (item: Item) => Promise<Answer> {
  let last: Promise<unknown> = Promise.resolve();
  let next: { readonly items: Item[]; readonly answers: Promise<readonly PromiseSettledResult<Answer>[]> } | undefined;

  /** What is refused, too large for the disk, or damaged must not fail what happens to be asked for beside it. */
  const runApart = async (items: readonly Item[]): Promise<readonly PromiseSettledResult<Answer>[]> => {
    try {
      return (await run(items)).map((value) => ({ status: 'fulfilled', value }));
    } catch (reason) {
      if (items.length === 1) return [{ status: 'rejected', reason }];
    }
    const answers: PromiseSettledResult<Answer>[] = [];
    for (const item of items) answers.push(...(await runApart([item])));
    return answers;
  };

  const begin = () => {
    const items: Item[] = [];
    const answers = last.then(() => {
      next = undefined;
      return runApart(items);
    });
    last = answers;
    return { items, answers };
  };

  return async (item) => {
    const { items, answers } = (next ??= begin());
    const place = items.push(item) - 1;
    const answer = (await answers)[place];
    if (answer?.status !== 'fulfilled') throw answer?.reason;
    return answer.value;
  };
}
