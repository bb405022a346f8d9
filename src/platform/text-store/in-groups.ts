// Storage calls in groups: what arrives while one group is on its way forms the next. So 4 writes wait for the disk once,
// 150 reads cross to the platform once, and no write overtakes an earlier one. Calls that nothing is waited for between are in one group.

/** Runs items together, one group at a time; `run` answers for each item, in their order. A group that fails, fails for all of it. */
export function inGroups<Item, Answer>(
  run: (items: readonly Item[]) => Promise<readonly (Answer | Promise<Answer>)[]>,
): (item: Item) => Promise<Answer> {
  let last: Promise<unknown> = Promise.resolve();
  let next: { readonly items: Item[]; readonly answers: Promise<readonly (Answer | Promise<Answer>)[]> } | undefined;

  const begin = () => {
    const items: Item[] = [];
    const answers = last.then(() => {
      next = undefined;
      return run(items);
    });
    last = answers.catch(() => undefined);
    return { items, answers };
  };

  return async (item) => {
    const { items, answers } = (next ??= begin());
    const place = items.push(item) - 1;
    return (await answers)[place] as Answer | Promise<Answer>;
  };
}
