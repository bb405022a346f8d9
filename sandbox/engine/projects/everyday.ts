// What else lies on the computer of the lantern shop: a map of tea gardens, a thesis, and the home folder.
import type { Project } from './project';

/**
 * The edit looks at docs/茶园.png and the answer shows the same path as an image, so a new name has
 * to go into both. In the second story `answered` repeats the label of the first option word for
 * word, not its position or the question's id. The 17 rows return in the result, the answer and
 * the other option, and must stay equal.
 */
export const teaMap: Project = {
  path: '/Users/xiaohe/code/tea-map',
  chores: {
    language: 'zh',
    parts: {
      茶园图层: 'src/layers/gardens.ts',
      海拔曲线: 'src/charts/elevation.ts',
      采摘日历: 'src/calendar/picking.ts',
      地图图例: 'src/map/Legend.tsx',
    },
  },
  stories: [
    {
      title: '按海拔给茶园上色',
      hoursAgo: 5,
      turns: [
        {
          user: '地图上的茶园按海拔上色：低的嫩绿，高的墨绿。色盲的人也要分得清。',
          steps: [
            { run: 'read', title: 'src/layers/gardens.ts', ms: 300 },
            { run: 'web_search', title: '查找色盲友好的渐变', ms: 1500, result: '5 条结果' },
            { run: 'edit', title: 'src/layers/gardens.ts', files: ['src/layers/gardens.ts +31 -12'], looksAt: ['docs/茶园.png'] },
            {
              say: '做好了。除了颜色深浅，每 200 米还加了一条细等高线，所以不靠颜色也能分辨：\n\n- 200 米以下：`#cfe8b4`\n- 200–800 米：`#7fb36a`\n- 800 米以上：`#1f4d3a`\n\n![新的茶园地图](docs/茶园.png)',
            },
          ],
        },
      ],
    },
    {
      title: '春茶采摘日期的数据对不上',
      hoursAgo: 52,
      turns: [
        {
          user: '日历里龙井的采摘日比去年晚了整整一个月，是数据错了吗？',
          steps: [
            {
              run: 'bash',
              title: '对比两年的原始数据',
              args: { command: 'node scripts/compare.js 2025 2026' },
              result: '17 行不同',
              ms: 900,
            },
            { say: '是的，数据错了：2026 年的表里月份从 0 开始数，导入时没有加一。受影响的有 17 个茶园。' },
            {
              ask: [{ id: 'fix', question: '怎么处理？', options: [{ label: '修正导入脚本并重新导入' }, { label: '只改这 17 行' }] }],
              answered: ['修正导入脚本并重新导入'],
            },
            { run: 'edit', title: 'scripts/import.js', files: ['scripts/import.js +2 -1'], ms: 500 },
            { say: '重新导入后，龙井是 **3 月 24 日**，和往年一致。' },
          ],
        },
      ],
    },
  ],
};

/**
 * The subject 'papers' gives this project the writing templates, with the part as the title's
 * wording and the file named only in the answer. The edit replaces 91 lines with 64, which fits
 * the answer's claim of about a third less. In that answer the lone ">" between the two samples
 * keeps them in one quotation; without it the old and new text would become separate ones.
 */
export const thesis: Project = {
  path: '/Users/xiaohe/Documents/毕业论文',
  chores: {
    about: 'papers',
    language: 'zh',
    parts: { 第三章: '03-方法.md', 参考文献: 'refs.bib', 问卷附录: '附录/问卷.md', 图表目录: '图表.md' },
  },
  stories: [
    {
      title: '第三章读起来太绕',
      hoursAgo: 9,
      turns: [
        {
          user: '导师说第三章太绕，帮我改直白一点，但不要改变意思。',
          steps: [
            { run: 'read', title: '03-方法.md', ms: 400 },
            { think: '主要问题是长定语和被动句。逐段改，保留术语和数字。' },
            { run: 'edit', title: '03-方法.md', files: ['03-方法.md +64 -91'], ms: 1800 },
            {
              say: '改完了，短了三分之一。举一个例子：\n\n> **原文** 本研究所采用的数据收集方式系通过对受访者进行问卷调查的方式予以实现。\n>\n> **现在** 我们用问卷收集数据。\n\n术语、数字和引用都没有动。',
            },
          ],
        },
      ],
    },
  ],
};

/**
 * Without `chores` this project adds nothing to choreStories and has just the stories written
 * here. In the first, the plan is told before the move, and the move carries a `needs` text that
 * says what it will touch. Its 210 installers and 3.1 GB come back in the texts around it, so they
 * change together. Ages may be fractions: 0.6 hours is 36 minutes.
 */
export const home: Project = {
  path: '/Users/xiaohe',
  stories: [
    {
      title: '整理下载文件夹',
      hoursAgo: 0.6,
      turns: [
        {
          user: '下载文件夹乱成一团，帮我整理一下。',
          steps: [
            { run: 'bash', title: '看看有什么', args: { command: 'ls ~/Downloads | wc -l' }, result: '1,284', ms: 500 },
            {
              say: '有 1,284 个文件：发票 46 份，安装包 210 个，其余多是图片。我打算把发票归到「发票/年份」，图片按月份放，安装包移到废纸篓。',
            },
            {
              run: 'bash',
              title: '移动 210 个安装包到废纸篓',
              args: { command: 'mv ~/Downloads/*.dmg ~/.Trash/' },
              needs: '把 210 个安装包移到废纸篓（3.1 GB）',
              ms: 1200,
            },
            { say: '整理好了，腾出 **3.1 GB**。废纸篓没有清空，想找回随时可以。' },
          ],
        },
      ],
    },
    {
      title: 'What should I cook with what is left?',
      hoursAgo: 74,
      turns: [
        {
          user: 'Half a pumpkin, two eggs, some rice and a lot of spring onions. Ideas?',
          steps: [
            {
              say: 'Three that take under half an hour:\n\n1. **Pumpkin congee** with a soft egg on top\n2. **Fried rice** with the pumpkin in small cubes, spring onions at the very end\n3. **Spring onion pancakes**, pumpkin soup beside them\n\nThe second uses up everything.',
            },
          ],
        },
      ],
    },
  ],
};
