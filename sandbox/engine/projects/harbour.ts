// Mara's other computer: a guide for sailors, a lantern shop with a friend far away, a choir, and Chinese in the evenings.
import type { Project } from './project';

/**
 * In the first story the map is looked at before and after the edit, and the answer shows the
 * second picture under the same path. The single edit touches both Group.tsx and layers.ts, which
 * is why the next plan marks two items as done at once. In the story about tiles the question has
 * no `answered`, unlike the one in the tea map, so the steps after it name no option and read well
 * after each of the three. The nightly jobs last 412 and 100 seconds, and the closing answer must
 * match their reports: two broken links and a good backup.
 */
export const harbourGuide: Project = {
  path: '/Users/mara/projects/harbour-guide',
  chores: {
    language: 'en',
    parts: {
      'berth map': 'src/map/berths.ts',
      'weather strip': 'src/weather/Strip.tsx',
      'radio log': 'src/radio/log.ts',
      'offline pack': 'src/offline/pack.ts',
      'photo upload': 'src/photos/upload.ts',
    },
  },
  stories: [
    {
      title: 'Berths disappear when I zoom out',
      hoursAgo: 0.4,
      turns: [
        {
          user: 'Zoom out twice on the harbour map and half of the berths are gone. They come back when I zoom in.',
          steps: [
            { think: 'Clustering, most likely: below some zoom level single berths are merged, and the merged marker has no icon.' },
            { run: 'read', title: 'src/map/berths.ts', ms: 300 },
            { run: 'grep', title: 'Search for "cluster"', result: '4 matches', ms: 400 },
            { run: 'read', title: 'Look at the map before the change', looksAt: ['harbour-before.png'], ms: 500 },
            { run: 'edit', title: 'src/map/berths.ts', files: ['src/map/berths.ts +11 -4'], ms: 800 },
            { run: 'read', title: 'Look at it again', looksAt: ['docs/harbour-after.png'], ms: 500 },
            {
              say: 'Berths that stand close together were merged into a marker **without an icon**. It now shows how many there are:\n\n| Zoom | Before | Now |\n|---|---|---|\n| 14 | 31 berths | 31 berths |\n| 12 | 12 berths | 12 berths, 4 groups |\n| 10 | nothing | 6 groups |\n\n![The harbour at zoom 12](docs/harbour-after.png)\n\nShall I make the groups open with a tap?',
            },
          ],
        },
        {
          user: 'Yes please. And keep them above the depth lines.',
          steps: [
            { plan: ['> Open a group with a tap', 'Move groups above the depth lines', 'Try it on the small phone'] },
            { run: 'edit', title: 'src/map/Group.tsx', files: ['src/map/Group.tsx +34 -2', 'src/map/layers.ts +1 -1'], ms: 900 },
            { plan: ['x Open a group with a tap', 'x Move groups above the depth lines', '> Try it on the small phone'] },
            { run: 'bash', title: 'Run the map tests', args: { command: 'npm test -- map' }, result: '27 passed, 0 failed', ms: 2100 },
            { plan: ['x Open a group with a tap', 'x Move groups above the depth lines', 'x Try it on the small phone'] },
            { say: 'Done: a tap opens the group in place, and its number stays readable over the depth lines.' },
          ],
        },
      ],
    },
    {
      title: 'Which tiles go into the offline pack?',
      hoursAgo: 0.1,
      turns: [
        {
          user: 'The offline pack must stay below 200 MB. Decide which map tiles go in.',
          steps: [
            {
              run: 'bash',
              title: 'Measure the tiles',
              args: { command: 'npm run tiles -- --measure' },
              result: '1.9 GB in 61,204 tiles',
              ms: 1900,
            },
            { say: 'Everything together is **1.9 GB**, so something has to stay ashore. Three ways to cut it:' },
            {
              ask: [
                {
                  id: 'tiles',
                  question: 'Which tiles go into the pack?',
                  options: [
                    { label: 'Harbours only', description: '94 MB; open water is blank offline' },
                    { label: 'Harbours and the coast', description: '188 MB; close to the limit' },
                    { label: 'What each sailor has looked at', description: 'about 60 MB, different for everybody' },
                  ],
                  recommended: 1,
                },
              ],
            },
            { run: 'bash', title: 'Build the pack', args: { command: 'npm run pack' }, result: 'pack.bin written', ms: 3400 },
            { say: 'The pack is built and installs in 8 seconds on the old tablet.' },
          ],
        },
      ],
    },
    {
      title: 'Nightly checks',
      hoursAgo: 11,
      turns: [
        {
          user: 'Check all links and the backup tonight, and tell me in the morning.',
          steps: [
            { say: 'Both run in the background now.' },
            {
              jobs: [
                { label: 'Link check', report: '1,204 links, **2 broken**:\n\n- /berths/old-pier\n- /tides/1998', ms: 412_000 },
                { label: 'Backup', report: 'Finished: 4.2 GB, verified.', ms: 100_000 },
              ],
            },
            { say: 'Good morning! The backup is fine. Two links were broken; both lead to pages that moved, so I corrected them.' },
          ],
        },
      ],
    },
  ],
};

/**
 * The table adds up and should keep doing so: by sea 420 + 0 + 760 = 1,180, by air 1,116 + 0 + 934
 * = 2,050. The tax is 25% of goods and freight together, and both columns imply goods worth 2,620:
 * (2,620 + 420) / 4 = 760 and (2,620 + 1,116) / 4 = 934. The letter in the second turn repeats the
 * price, the five weeks and the last day for sending, so a new figure has to go there too. In the
 * photo story the 24 pictures and the lift of 0.6 appear both in the command step and in the
 * answer.
 */
export const bergenLanterns: Project = {
  path: '/Users/mara/projects/bergen-lanterns',
  chores: {
    language: 'zh',
    parts: {
      挪威语商品页: 'pages/no/product.md',
      关税计算: 'src/customs/rate.ts',
      运费表: 'src/shipping/table.ts',
      包装说明: 'docs/包装.md',
    },
  },
  stories: [
    {
      title: '灯笼寄到卑尔根要多少钱',
      hoursAgo: 2.2,
      turns: [
        {
          user: '晓禾说一盏灯笼 1.2 公斤，十盏一起寄到卑尔根，运费和关税一共多少？',
          steps: [
            { run: 'web_search', title: '查询挪威进口税率', result: '5 条结果', ms: 1600 },
            { run: 'read', title: 'src/shipping/table.ts', ms: 300 },
            { think: '十盏加包装约 14 公斤。海运慢但便宜，空运贵一倍。增值税按货值加运费计算。' },
            {
              say: '十盏一起寄，**海运合计约 1,180 克朗**，空运约 2,050 克朗：\n\n| | 海运 | 空运 |\n|---|---:|---:|\n| 运费 | 420 | 1,116 |\n| 关税 | 0 | 0 |\n| 增值税 25% | 760 | 934 |\n| 时间 | 5 周 | 6 天 |\n\n灯笼属于手工艺品，不收关税。要在圣诞节前到，海运最晚 11 月 10 日寄出。',
            },
          ],
        },
        {
          user: '海运。把这些写成给晓禾的一封短信，中文，亲切一点。',
          steps: [
            {
              say: '> 晓禾，你好！\n>\n> 十盏灯笼走海运最合适，大约 1,180 克朗，五周到。要赶上圣诞节，11 月 10 日前寄出就好。卑尔根已经有人在问了，大家都喜欢「月兔」那一款。\n>\n> 谢谢你！Mara',
            },
          ],
        },
      ],
    },
    {
      title: '商品照片太暗',
      hoursAgo: 26,
      turns: [
        {
          user: '这组照片在手机上看起来很暗，能统一调亮吗？不要失去灯光的暖色。',
          steps: [
            { run: 'read', title: '查看原图', looksAt: ['月兔.png', '荷塘.png', '竹影.png'], ms: 700 },
            { run: 'bash', title: '调整 24 张照片', args: { command: 'npm run photos -- --lift 0.6' }, result: '24 张已调整', ms: 2600 },
            { run: 'read', title: '对比结果', looksAt: ['月兔-亮.png'], ms: 400 },
            { say: '24 张都调好了：暗部提亮了 0.6 档，灯笼本身的亮度没动，所以暖色还在。原图留在 `photos/raw`。' },
          ],
        },
      ],
    },
  ],
};

/**
 * The one project here that joins English with 'papers', so without it the list enPapers would go
 * unused by these projects. The printing story is also the only one that goes wrong. There,
 * `fails` sits on the tool step and tells how that step ended, while `fail` is a step of its own
 * that closes the turn in place of an answer. The two texts name different causes: paper that ran
 * out after 31 of 40 copies, then a closed connection. Keep both, as no other story has either.
 */
export const choir: Project = {
  path: '/Users/mara/Documents/choir',
  chores: {
    about: 'papers',
    language: 'en',
    parts: { 'rehearsal plan': 'plan.md', 'sheet index': 'sheets/index.csv', 'concert page': 'site/concert.md' },
  },
  stories: [
    {
      title: 'Transpose the alto part',
      hoursAgo: 6,
      turns: [
        {
          user: 'The altos say bar 40 onwards is too high. Take it down a third, but only if the chord still works.',
          steps: [
            { run: 'read', title: 'sheets/northern-lights.ly', ms: 300 },
            {
              think: 'Bar 40: the altos hold the third of the chord. A third lower they double the tenors, and the chord loses its colour.',
            },
            {
              say: 'A third down would double the tenors in bars 40 to 44, and the chord would sound hollow. Swapping altos and tenors there keeps every note and brings the altos down by a **fourth**.\n\nI wrote it into a copy, `northern-lights-altos.ly`, so you can hear both.',
            },
          ],
        },
      ],
    },
    {
      title: 'Print 40 programmes',
      hoursAgo: 53,
      turns: [
        {
          user: 'Print 40 copies of the programme, double-sided.',
          steps: [
            {
              run: 'bash',
              title: 'Print the programme',
              args: { command: 'lp -n 40 programme.pdf' },
              fails: 'printer is out of paper after 31 copies',
            },
            { fail: 'The socket connection was closed unexpectedly. Please try again.' },
          ],
        },
      ],
    },
  ],
};

/**
 * The first answer ends with a gap to fill in, and the second turn is the reply to it, so the
 * turns can't be swapped or parted. The explanation hangs on where 了 stands in the user's own two
 * sentences: after the verb for a finished action, at the end for a changed situation. 船来了 follows
 * the second pattern, which is what the last answer confirms. The curly quotation marks are
 * ordinary characters in these strings and need no escape. Four parts with the Chinese writing
 * templates make 28 different chores.
 */
export const chineseNotes: Project = {
  path: '/Users/mara/Documents/中文笔记',
  chores: { about: 'papers', language: 'zh', parts: { 生词本: '生词.md', 听力练习: '听力.md', 语法卡片: '语法.md', 书法记录: '书法.md' } },
  stories: [
    {
      title: '“了”到底什么时候用？',
      hoursAgo: 14,
      turns: [
        {
          user: '我还是不明白“了”。请用我自己的例子讲：我买了灯笼 / 我买灯笼了。',
          steps: [
            {
              say: '两句都对，但说的事情不一样：\n\n1. **我买了灯笼。** 重点是“买”这个动作完成了。常常后面还有内容：我买了灯笼，*现在要挂起来*。\n2. **我买灯笼了。** 重点是情况变了：以前没有，现在有了。像在告诉朋友一个新消息。\n\n试一试：船来 ___。你想说“看，船到了！”，“了”放在哪里？',
            },
          ],
        },
        { user: '船来了！', steps: [{ say: '对！情况变了，所以放在句子最后。🎉 今天的卡片我加好了，一共 3 张。' }] },
      ],
    },
  ],
};
