// The many small sessions that a working computer gathers: one request, a look at a file, a change, an answer.
import type { Project, Story } from './project';

/**
 * Makes the texts of one small session from a part's name and its file. Only these two vary: the
 * figures in an answer are fixed wording, so they stay the same for every project that uses the
 * template.
 */
type Chore = (part: string, file: string) => { readonly title: string; readonly ask: string; readonly answer: string };

/**
 * The length of this list sets how many kinds of chore there are, because choreStories takes its
 * indexes from here for all four lists. Each has seven entries now. An eighth added only to
 * another list would never be reached, and one added only here is skipped for projects that use
 * the others.
 */
const zh: readonly Chore[] = [
  (part, file) => ({
    title: `给${part}补单元测试`,
    ask: `${part}一直没有测试，帮我补上主要路径和两个边界情况。`,
    answer: `已为${part}补了 6 个测试，放在 \`${file}\` 旁边。顺手发现空列表时会多渲染一条分隔线，也一并修了。`,
  }),
  (part, file) => ({
    title: `${part}偶尔加载很慢`,
    ask: `${part}有时候要等三四秒才出来，查一下是哪里慢。`,
    answer: `慢在 \`${file}\`：每次渲染都重新排序整个列表。改成只在数据变化时排序后，首次显示从 **3.1 秒**降到 **0.4 秒**。`,
  }),
  (part, file) => ({
    title: `${part}改成深色模式可读`,
    ask: `深色模式下${part}的字几乎看不清。`,
    answer: `\`${file}\` 里写死了颜色。现在都改用主题里的变量，对比度在两种模式下都超过 4.5。`,
  }),
  (part, file) => ({
    title: `重命名${part}里的旧接口`,
    ask: `${part}里还在用旧的字段名，统一成新的。`,
    answer: `\`${file}\` 和 4 个调用处都改好了，旧字段名已经搜不到。类型检查和测试都通过。`,
  }),
  (part, file) => ({
    title: `解释一下${part}的逻辑`,
    ask: `新同事要接手${part}，用三句话讲清楚它怎么工作。`,
    answer: `1. \`${file}\` 先读本地缓存并立即显示。\n2. 后台再向服务端取差异，只合并变化的条目。\n3. 用户的修改先写进队列，确认后才从队列移除。`,
  }),
  (part, file) => ({
    title: `${part}的提示文字太生硬`,
    ask: `${part}里的错误提示像机器说的，改得客气一点，并说清楚怎么办。`,
    answer: `改了 9 处提示，都在 \`${file}\`。例如：\n\n- 以前：“操作失败”\n- 现在：“没有保存成功，请检查网络后再点一次”`,
  }),
  (part, file) => ({
    title: `${part}升级依赖`,
    ask: `${part}用的库有安全更新，升级一下，别改别的。`,
    answer: `升级了两个库，\`${file}\` 里有一处调用方式变了，已经跟着改。测试全部通过，体积没有变化。`,
  }),
];

/**
 * The lists share positions, not meanings: index 2 is dark mode in Chinese and renaming here. The
 * part mostly follows "the", so its name should be a noun without an article: 'tide chart' gives
 * "Tests for the tide chart".
 */
const en: readonly Chore[] = [
  (part, file) => ({
    title: `Tests for the ${part}`,
    ask: `The ${part} has no tests yet. Cover the main path and the two odd cases from last week.`,
    answer: `Added 5 tests next to \`${file}\`. One of them caught a real fault: an empty selection was saved as "all".`,
  }),
  (part, file) => ({
    title: `Why is the ${part} slow on first load?`,
    ask: `First load of the ${part} takes about four seconds on my old tablet.`,
    answer: `\`${file}\` decoded every tile up front. It now decodes what is on screen, and the first paint went from **3.8 s** to **0.6 s**.`,
  }),
  (part, file) => ({
    title: `Rename things in the ${part}`,
    ask: `Half of the ${part} says "station" and the other half "gauge". Pick one.`,
    answer: `It is "gauge" everywhere now: \`${file}\` and 7 callers. Saved files with the old word still open.`,
  }),
  (part, file) => ({
    title: `Keyboard support for the ${part}`,
    ask: `Someone wrote that the ${part} cannot be used without a mouse.`,
    answer: `Fixed in \`${file}\`: Tab reaches every control, arrows move between entries, and the focus ring is visible in both themes.`,
  }),
  (part, file) => ({
    title: `Clean up the ${part}`,
    ask: `Remove what nobody uses in the ${part}.`,
    answer: `Gone: 3 functions, one option and a polyfill, **214 lines** in \`${file}\`. The bundle is 9 KB smaller.`,
  }),
  (part, file) => ({
    title: `Review my change to the ${part}`,
    ask: `I rewrote half of the ${part} last night. Be honest.`,
    answer: `Mostly good, and easier to read than before. Two things in \`${file}\`:\n\n1. The retry loop never ends when the server answers 204.\n2. \`parse\` is called twice; the second result is unused.\n\nWant me to fix the first?`,
  }),
  (part, file) => ({
    title: `Translate the ${part} into Swedish`,
    ask: `My aunt wants to use the ${part}. Swedish, please, and not the stiff kind.`,
    answer: `All 31 texts of the ${part} are in Swedish now, next to the English ones in \`${file}\`. I kept it informal.`,
  }),
];

/** The same for things that people write instead of program. */
const zhPapers: readonly Chore[] = [
  (part, file) => ({
    title: `${part}里有没有错别字`,
    ask: `帮我把${part}从头到尾看一遍，错别字直接改，拿不准的标出来。`,
    answer: `看完了：改了 7 处错别字，都在 \`${file}\`。有 2 处拿不准，已经用【？】标出，其中一处是地名。`,
  }),
  (part, file) => ({
    title: `${part}写得太长了`,
    ask: `${part}太长，压到一半，意思不要变。`,
    answer: `\`${file}\` 从 1,860 字压到了 **910 字**。删的主要是重复的例子，数字和引用都保留了。`,
  }),
  (part, file) => ({
    title: `给${part}做一份提纲`,
    ask: `我要重写${part}，先给我一份提纲，三层以内。`,
    answer: `提纲写在 \`${file}\` 开头：\n\n1. 为什么做这件事\n2. 怎么做的\n   - 准备\n   - 两次失败\n3. 学到了什么\n\n第二节最有意思，建议多写一点。`,
  }),
  (part, file) => ({
    title: `把${part}整理成表格`,
    ask: `${part}里的内容太散，整理成表格吧。`,
    answer: `整理好了，\`${file}\` 现在有一张 4 列 26 行的表。有 3 行缺日期，留空了。`,
  }),
  (part, file) => ({
    title: `${part}这一段读起来别扭`,
    ask: `${part}第二段读起来别扭，说不上来哪里不对。`,
    answer: `问题在于主语换了三次。我在 \`${file}\` 里把它们统一成“我们”，并把最长的一句拆成了两句。`,
  }),
  (part, file) => ({
    title: `根据${part}出十道题`,
    ask: `根据${part}出十道题，答案放在最后。`,
    answer: `十道题写在 \`${file}\` 的末尾：六道选择，三道填空，一道问答。答案单独一页，打印时可以不带上。`,
  }),
  (part, file) => ({
    title: `${part}翻译成英文`,
    ask: `把${part}翻译成英文，给外国朋友看，口语一点。`,
    answer: `英文版放在 \`${file}\` 旁边。两个成语没有直译，用了意思相近的说法，并在脚注里说明。`,
  }),
];

/**
 * Used when a project has language 'en' and about 'papers'. The part is spoken of as a text and
 * the file as the place where it was changed, so 'rehearsal plan' with plan.md gives "Proofread
 * the rehearsal plan" and an answer that names `plan.md`.
 */
const enPapers: readonly Chore[] = [
  (part, file) => ({
    title: `Proofread the ${part}`,
    ask: `Read the ${part} once more before I send it around.`,
    answer: `Six typos and one wrong weekday, all corrected in \`${file}\`. The second paragraph says "Thursday" and "the 12th"; the 12th is a Friday.`,
  }),
  (part, file) => ({
    title: `The ${part} on one page`,
    ask: `The ${part} has to fit on one page. Be brave.`,
    answer: `It fits, with room for a picture: \`${file}\` went from **940 words to 380**. The names and times are all still there.`,
  }),
  (part, file) => ({
    title: `A friendlier start for the ${part}`,
    ask: `The ${part} begins like a tax form. Something warmer?`,
    answer: `New first lines in \`${file}\`:\n\n> It is dark by four, the kettle is on, and we have nine evenings to learn this.\n\nThe rest stays as it was.`,
  }),
  (part, file) => ({
    title: `Turn the ${part} into a table`,
    ask: `Nobody reads the ${part} as running text. A table, please.`,
    answer: `Done: 4 columns, 18 rows, in \`${file}\`. Two rows have no time yet, so I left them empty rather than guess.`,
  }),
  (part, file) => ({
    title: `What is missing in the ${part}?`,
    ask: `Somebody will ask a question that the ${part} does not answer. Which?`,
    answer: `Most likely: **where to park**. After that: whether children may come, and until when one can cancel. I added all three to \`${file}\`.`,
  }),
  (part, file) => ({
    title: `Sort the ${part} by date`,
    ask: `The ${part} is in the order in which I remembered things.`,
    answer: `\`${file}\` is sorted now, oldest first. Three entries had no date; they are at the end, with my best guess in brackets.`,
  }),
  (part, file) => ({
    title: `The ${part} in Norwegian`,
    ask: `Half of the people speak Norwegian. Translate the ${part}, informal.`,
    answer: `The Norwegian text stands beside the English one in \`${file}\`. I kept the names of the pieces in their own languages.`,
  }),
];

/**
 * Looked up by language first, then by subject. The keys must equal the values that projects write
 * in `language` and `about`.
 */
const templates = { zh: { code: zh, papers: zhPapers }, en: { code: en, papers: enPapers } } as const;

/** Small sessions for the projects in turn, older and older: `count`, or as many as there are different ones. */
export function choreStories(projects: readonly Project[], count?: number): readonly { readonly path: string; readonly story: Story }[] {
  // Kinds are the outer loop, so each part of each project gets its first chore before any gets a
  // second. Two projects with four parts each fill places 0 to 3 and 4 to 7; place 8 is the first
  // project again, with kind 1. Seven kinds make 56 entries.
  const all = zh.flatMap((_, kind) =>
    projects.flatMap(({ path, chores }) => {
      // A project without `about` counts as code. One without `chores` gives undefined here, as
      // does a list that is too short for this kind, and the next line turns both into no entries.
      const chore = chores && templates[chores.language][chores.about ?? 'code'][kind];
      return chore === undefined ? [] : Object.entries(chores?.parts ?? {}).map(([part, file]) => ({ path, file, ...chore(part, file) }));
    }),
  );
  // An empty list gives no rounds even when a count is asked for, which keeps the remainder and
  // the division below from working with zero. A count of 0 is respected, since ?? replaces only a
  // missing one. A smaller count cuts off the end; a larger one starts over.
  return Array.from({ length: all.length === 0 ? 0 : (count ?? all.length) }).flatMap((_, at) => {
    const chore = all[at % all.length];
    // The remainder is always a valid index here, so this only settles the type before the fields
    // are taken out.
    if (chore === undefined) return [];
    const { path, file, title, ask, answer } = chore;
    // Counts finished passes through the list. With 56 entries, 55 still gives 0 and a plain
    // title, while 56 gives 1 and the first title again with "(2)", so repeats within a project
    // can be told apart.
    const again = Math.floor(at / all.length);
    // Everything is worked out from `at`, so the same projects and count give the same sessions
    // each time. Ages start at 30 hours and grow by 5.5, which keeps the result ordered from new
    // to old. Added lines stay within 6 to 41 and removed ones within 0 to 21: at 10 the session
    // is 85 hours old and its edit reads +16 -8.
    return {
      path,
      story: {
        title: again === 0 ? title : `${title} (${again + 1})`,
        hoursAgo: 30 + at * 5.5,
        turns: [
          {
            user: ask,
            steps: [
              { run: 'read', title: file, ms: 300 },
              { run: 'edit', title: file, ms: 700, files: [`${file} +${6 + ((at * 5) % 40)} -${(at * 3) % 22}`] },
              { say: answer },
            ],
          },
        ],
      },
    };
  });
}
