// One turn that yields everything a conversation can show.
import { askingSteps } from './forms';
import type { Step } from './step';

/**
 * Lists the steps of one long turn, in the order in which they are to appear, from the first
 * intent to this closing answer. Three of them are taken from `askingSteps`, so a change there
 * shows here too. The answer is Markdown with a heading, a table, code, tasks, a quote and a
 * formula. Inside the template literal its backticks must be escaped, or the string would end
 * early, and its backslashes doubled, or the formula would lose them.
 */
const answer = `### 结果

灯笼店的首页现在 **0.9 秒**就能打开，以前要 3.1 秒。Most of it was one image: see \`src/home/Hero.tsx\`.

| 页面 | 以前 | 现在 |
|---|---:|---:|
| 首页 | 3.1 s | 0.9 s |
| 购物车 | 1.8 s | 0.7 s |

\`\`\`ts
const hero = await load('lantern.avif', { width: 720 }) // 一行代码也可以很长，长到必须横向滚动才能读完，这里就是这样
\`\`\`

- [x] 图片
- [ ] 字体

> 慢不可怕，不知道为什么慢才可怕。

平均等待 $W = \\frac{1}{\\mu - \\lambda}$。`;

/**
 * The failure in the middle is marked `survives`, and further steps follow it. Of the bare parts,
 * a work batch passes on only the attachment and the image, as it keeps no kinds but those and
 * text. The drawing goes through `encodeURIComponent` because a raw `#` in its colours would start
 * a fragment and cut the address short. Its bars match the times in the answer: 180 × 0.9 / 3.1 is
 * about 52.
 */
export const gallery: readonly Step[] = [
  { intent: '正在布置陈列室' },
  { think: '先看代码，再量速度。图片最可疑，其次是字体。' },
  { run: 'read', title: 'src/home/Hero.tsx', ms: 400 },
  { run: 'grep', title: '搜索 <img', updates: ['搜索 <img：12 个文件', '搜索 <img：31 个文件'], result: '31 处匹配', ms: 1200 },
  { think: '有一张图片没有压缩。' },
  { run: 'edit', title: 'src/home/Hero.tsx', files: ['src/home/Hero.tsx +18 -6', 'public/lantern.avif +1 -0'], ms: 700 },
  { run: 'bash', title: 'npm test', fails: '3 failed, 35 passed', ms: 900 },
  { run: 'measure_speed', title: '测量速度', result: '首页 0.9 s\n购物车 0.7 s', ms: 800 },
  { say: '图片换好了，我看一眼效果。' },
  { run: 'read', title: '查看截图', args: { path: 'shots/home.png' }, looksAt: ['首页.png', '购物车.png'], ms: 600 },
  { run: 'read', title: '查看色样', looksAt: ['色样.png'], ms: 300 },
  { plan: ['x 压缩图片', 'x 测量速度', '> 换字体', '更新说明', '- 重写首页'], phase: '首页提速' },
  {
    spawn: '并行检查',
    agents: [
      { name: '测量员', task: '测量每一页的速度', summary: '平均 0.8 秒，最慢 1.1 秒', calls: 16 },
      { name: '校对员', task: '检查文字', summary: '改了 9 处', calls: 4 },
      { name: '资料员', task: '查找字体授权', summary: '没有权限访问授权目录', ends: 'failed' },
    ],
  },
  askingSteps.permission,
  askingSteps.choice,
  askingSteps.questions,
  { notice: '已切换到备用线路' },
  { notice: '磁盘空间不足 5 GB', as: 'warning' },
  { notice: '备份没有成功', as: 'error' },
  { notice: '还有 2 项待办没有完成', as: 'reminder' },
  { notice: 'build: 38 files, 214 kB', as: 'output' },
  { tell: '周远把灯架图纸更新到第 3 版', type: 'irc-message', by: '周远' },
  {
    jobs: [
      { label: '夜间备份', report: '备份完成，共 **4.2 GB**。', ms: 100_000 },
      { label: '链接检查', report: '1,204 个链接，2 个失效：\n\n- /old-shop\n- /2019/lantern', ms: 3_661_000 },
    ],
  },
  { retry: 2 },
  {
    hold: [
      { text: '先看手机端', queue: 'steer' },
      { text: '做完以后提交', queue: 'followUp' },
    ],
    until: 'removed',
  },
  { hold: [{ text: '这一条会丢失', queue: 'followUp' }], until: 'lost' },
  { compact: '用户在优化灯笼店首页。图片已换成新格式，字体待办。', from: 120_000, to: 12_000 },
  { fail: 'stream stalled before the answer was complete', survives: true },
  { mark: 'fallbacks', entry: { label: 'terminal:interrupted', data: { message: '终端输出在这里中断' } } },
  { mark: 'branchSummaries', entry: { summary: '另一条思路：改用静态页面。试过，收益不大。' } },
  { part: { kind: 'command', command: 'speed home' } },
  { part: { kind: 'redactedThinking' } },
  { part: { kind: 'hologram' } },
  { part: { kind: 'attachment', attachment: { mime: 'text/csv', name: '速度.csv' } } },
  {
    part: {
      kind: 'image',
      image: {
        mime: 'image/svg+xml',
        name: '对比.svg',
        url: `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="240" height="120"><rect width="240" height="120" fill="#f6efe6"/><rect x="30" y="20" width="180" height="30" fill="#c8502f"/><rect x="30" y="70" width="52" height="30" fill="#1f7a5c"/></svg>')}`,
      },
    },
  },
  { say: answer },
];
