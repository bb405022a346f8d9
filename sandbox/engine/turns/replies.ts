// What the assistant does with a prompt that nobody wrote a story for: it depends on a word in it.
import { failures } from './errors';
import { askingSteps } from './forms';
import { gallery } from './gallery';
import type { Step } from './step';

interface Reply {
  /**
   * Must not carry the g flag: such an expression remembers its position between tests, and the
   * same prompt would match only every other time.
   */
  readonly when: RegExp;
  readonly steps: (prompt: string) => readonly Step[];
}

/**
 * Counts UTF-16 units. 24 stay whole; 25 or more become the first 24 and an ellipsis.
 */
const short = (prompt: string) => (prompt.length > 24 ? `${prompt.slice(0, 24)}…` : prompt);

/** The answer points at pictures by their paths; the last one nobody has made. */
const drawing: readonly Step[] = [
  { run: 'bash', title: '画出销量', args: { command: 'npm run charts' }, looksAt: ['docs/销量.png', 'docs/库存.png'], ms: 900 },
  { say: '画好了。销量：\n\n![每周销量](docs/销量.png)\n\n库存：\n\n![](docs/%E5%BA%93%E5%AD%98.png)\n\n![还没有画](docs/明年.png)' },
];

/** Formulas and diagrams where they are to be drawn, and dollar signs where nothing is. */
const lesson = `排队的人数等于到达的速度乘以等待的时间：

$$
L = \\lambda W,
\\qquad W = \\frac{1}{\\mu - \\lambda}
$$

其中 $\\lambda$ 是每秒的订单，$\\mu$ 是每秒能处理的。

- 现在 $\\mu = 340$，十倍流量时不够
- 加锁以后 $\\mu = 1900$

| 方案 | 等待 |
|---|---|
| 现在 | $W \\to \\infty$ |
| 按商品加锁 | $W = 0.04$ |

\`\`\`mermaid
flowchart TD
  顾客 --> 下单
  下单 -->|有货| 付款
  下单 -->|没货| 通知[到货通知]
\`\`\`

服务器从$5到$10一个月，脚本照旧：

\`\`\`sh
echo $HOME/$USER
\`\`\`

\`\`\`mermaid
flowchart LR
  图片@{ img: "https://pictures.example/seen.png", label: "外面的图片" } --> 说明
\`\`\`

\`\`\`mermaid
flowchart LR
  这张 --> --> [
\`\`\`

**做第二种方案就够了。** 想多看一点：[为什么 $W$ 总比想的久](https://example.com/queues)`;

/**
 * The first match wins, so order is part of the meaning. 'show a link' fits both the link entry
 * and the one for plain ASCII, and gets the links only because that entry stands earlier. A new
 * keyword has to go above the last two entries, which between them take whatever is left.
 */
const replies: readonly Reply[] = [
  {
    when: /^\/retry$/,
    // The pattern is anchored: '/retry now' is an ordinary prompt and ends up at the ASCII entry.
    steps: () => [{ think: '上一次失败了，再试一次。' }, { say: '这次成功了：索引已经加好，最慢的查询现在只要 9 毫秒。' }],
  },
  { when: /陈列|gallery/i, steps: () => gallery },
  { when: /公式|流程图|formula|diagram/i, steps: () => [{ say: lesson }] },
  { when: /画|图表|chart/i, steps: () => drawing },
  {
    when: /链接|link/i,
    steps: () => [
      {
        say: '在这里：[第二张表的第三行](orvo-app://links/view?page=b&select=row-3)。水烧好了就开 [泡茶计时](orvo-app://tea-timer)；[影片柜](orvo-app://film-shelf) 还没有装。',
      },
    ],
  },
  {
    when: /每一种问题|every question/i,
    // Takes the forms in the order they are declared, so one added to askingSteps is asked here
    // without a change.
    steps: () => [{ say: '我一样一样地问。' }, ...Object.values(askingSteps), { say: '问完了，谢谢！' }],
  },
  {
    when: /问我|选择|ask me|choose/i,
    steps: () => [{ say: '有两件事需要你决定。' }, askingSteps.questions, { say: '好，就按你说的安排，到时我会再确认一遍。' }],
  },
  { when: /删除|权限|delete|permission/i, steps: () => [askingSteps.permission, { say: '删好了，腾出 1.2 GB。' }] },
  {
    when: /失败|fail/i,
    // The word at the end of the prompt names the failure: '失败 provider_quota' looks up
    // provider_quota. Since \w covers ASCII only, a Chinese ending names none. A name that
    // failures lacks gets the general message, which does not survive and so ends the turn with an
    // error.
    steps: (prompt) => [
      { think: '先连接模型服务。' },
      failures[/\w+$/.exec(prompt)?.[0] ?? ''] ?? { fail: '模型服务暂时没有响应，请稍后重试。' },
    ],
  },
  {
    when: /一起|并行|parallel|subagent/i,
    steps: () => [
      {
        spawn: '分头去查',
        agents: [
          { name: '资料员', task: '查找类似的做法', summary: '找到 4 个例子，两个可以直接借鉴' },
          { name: '测量员', task: '测量现在的速度', summary: '平均 1.8 秒，最慢 4.1 秒' },
        ],
      },
      { say: '两边都有结果了：可以借鉴现成的做法，预计快一倍。' },
    ],
  },
  {
    when: /长|详细|long|essay/i,
    // Indices 0 to 23 become steps 1 to 24. Each section ends in a line break and join adds
    // another, which leaves the blank line between them.
    steps: () => [
      {
        say: Array.from(
          { length: 24 },
          (_, at) => `### 第 ${at + 1} 步\n\n先把现在的情况记下来，再只改一处，改完立刻看结果。这样即使出错，也知道是哪一步造成的。\n`,
        ).join('\n'),
      },
    ],
  },
  {
    when: /^[\x20-\x7e]+$/,
    // Matches only when every character is printable ASCII. One Chinese character or a line break
    // sends the prompt on to the next entry: 'Fix it' is answered in English, the same words on
    // two lines in Chinese.
    steps: (prompt) => [
      { think: 'A small request. Look at the file first, then change one thing and run the tests.' },
      { plan: ['> Look at the code', 'Make the change', 'Run the tests'] },
      { run: 'read', title: 'src/index.ts', ms: 500 },
      { run: 'edit', title: 'src/index.ts', files: ['src/index.ts +12 -4'], ms: 900 },
      { plan: ['x Look at the code', 'x Make the change', '> Run the tests'] },
      { run: 'bash', title: 'Run the tests', args: { command: 'npm test' }, result: '38 passed, 0 failed', ms: 2200 },
      { plan: ['x Look at the code', 'x Make the change', 'x Run the tests'] },
      { say: `Done: “${short(prompt)}”. It took one file and 12 lines, and all **38 tests** pass.\n\nShall I commit it?` },
    ],
  },
  {
    when: /./s,
    // The s flag lets the dot match a line break too, so even a prompt of nothing but line breaks
    // gets this answer.
    steps: (prompt) => [
      { think: '先看看现在的代码，再做最小的改动，最后跑一遍测试。' },
      { plan: ['> 看代码', '修改', '跑测试'] },
      { run: 'read', title: 'src/index.ts', ms: 500 },
      { run: 'edit', title: 'src/index.ts', files: ['src/index.ts +12 -4'], ms: 900 },
      { plan: ['x 看代码', 'x 修改', '> 跑测试'] },
      { run: 'bash', title: '运行测试', args: { command: 'npm test' }, result: '38 passed, 0 failed', ms: 2200 },
      { plan: ['x 看代码', 'x 修改', 'x 跑测试'] },
      { say: `「${short(prompt)}」完成了。只改了一个文件、12 行，**38 个测试**全部通过。\n\n要现在提交吗？` },
    ],
  },
];

/**
 * Only an empty prompt matches no entry; it gets no steps, and the turn then completes without a
 * message.
 */
export const replyTo = (prompt: string): readonly Step[] => replies.find(({ when }) => when.test(prompt))?.steps(prompt) ?? [];
