// The small projects of the computers that are visited less often.
import type { Project } from './project';

/**
 * The doubled backslashes stand for single ones in the path. Of the 340 photos 211 are dated,
 * which leaves 129 for the uncertain pile; the tool's result and the answer both carry the 211 and
 * have to agree.
 */
export const familyArchive: Project = {
  path: 'D:\\Projects\\family-archive',
  chores: { language: 'zh', parts: { 老照片扫描: 'scan.py', 人脸分组: 'faces.py', 时间线: 'timeline.html', 备份脚本: 'backup.ps1' } },
  stories: [
    {
      title: '给外婆的相册按年份排序',
      hoursAgo: 96,
      turns: [
        {
          user: '这批扫描的老照片没有日期，能不能猜出年份？',
          steps: [
            { run: 'bash', title: '分析 340 张照片', args: { command: 'python scan.py --guess-year' }, ms: 3800, result: '211 张有把握' },
            {
              say: '340 张里有 211 张能比较有把握地定到五年之内，依据是背面的冲印日期和衣服款式。剩下的放在「不确定」里，等你和外婆一起看。',
            },
          ],
        },
      ],
    },
  ],
};

/**
 * The two crc errors in the log are what the diagnosis rests on: -127 is a failed reading, not a
 * temperature. So the log has to come before the first answer, and the edit after it. At 7 hours
 * the story is younger than any chore, since those begin at 30.
 */
export const weatherStation: Project = {
  path: '/home/xiaohe/weather-station',
  chores: {
    language: 'zh',
    parts: {
      温度传感器: 'sensors/temp.c',
      风速计: 'sensors/wind.c',
      数据上传: 'upload.py',
      阳台屏幕: 'display/main.c',
      雨量筒: 'sensors/rain.c',
      每日报告: 'report.py',
    },
  },
  stories: [
    {
      title: '半夜温度突然变成 -127 度',
      hoursAgo: 7,
      turns: [
        {
          user: '气象站昨晚三点记录了 -127 度，传感器坏了吗？',
          steps: [
            { run: 'read', title: 'sensors/temp.c', ms: 400 },
            { run: 'bash', title: '查看昨晚的日志', args: { command: 'grep 03: log/2026-11-02' }, result: 'crc error\ncrc error', ms: 500 },
            { say: '传感器没坏。-127 是读取失败时的返回值，程序把它当成了温度。昨晚湿度 98%，多半是接头受潮。' },
            { run: 'edit', title: 'sensors/temp.c', files: ['sensors/temp.c +9 -2'], ms: 600 },
            { say: '现在读取失败会重试两次，仍失败就留空，不再写入假数据。接头可以涂一点硅脂。' },
          ],
        },
      ],
    },
  ],
};

/**
 * There are no written stories here, so the parts are what it has to offer: five of them times
 * seven kinds make 35 different small sessions before titles start to repeat.
 */
export const balcony: Project = {
  path: '/home/xiaohe/balcony-garden',
  chores: {
    language: 'zh',
    parts: { 浇水计划: 'plan.yaml', 水泵控制: 'pump.py', 土壤湿度: 'soil.py', 光照记录: 'light.py', 手机提醒: 'notify.py' },
  },
  stories: [],
};

/**
 * The subject 'papers' picks the writing templates although the files are scripts and a page. The
 * first kind therefore asks about wrong characters in 菜谱搜索, and its answer names `search.py`.
 */
export const recipes: Project = {
  path: '/home/xiaohe/recipes',
  chores: {
    about: 'papers',
    language: 'zh',
    parts: { 菜谱搜索: 'search.py', 购物清单: 'list.py', 份量换算: 'scale.py', 打印模板: 'print.html' },
  },
  stories: [],
};

/**
 * With no `about`, the Chinese code templates apply. The order of the parts is kept in the
 * sessions, so 信道扫描 comes first, with the title 给信道扫描补单元测试.
 */
export const meshRadio: Project = {
  path: '/home/xiaohe/mesh-radio',
  chores: { language: 'zh', parts: { 信道扫描: 'scan.c', 节点地图: 'map.py', 消息加密: 'crypt.c', 电池管理: 'battery.c' } },
  stories: [],
};

/**
 * A plan step repeats the whole plan, with "x" before the items that are done and ">" before the
 * current one, so the wording must stay the same from one to the next. The 212 harbours appear in
 * the plan, the check's result and the answer, and the 4 minutes in the last two. The second turn
 * only makes sense after the first, which ends by offering the note.
 */
export const tidalAtlas: Project = {
  path: '/Users/mara/projects/tidal-atlas',
  chores: {
    language: 'en',
    parts: {
      'tide chart': 'src/chart/TideChart.tsx',
      'harbour search': 'src/search/harbours.ts',
      'print layout': 'src/print/layout.css',
      legend: 'src/map/Legend.tsx',
    },
  },
  stories: [
    {
      title: 'High water is an hour off in summer',
      hoursAgo: 3,
      turns: [
        {
          user: 'A sailor wrote that high water in the atlas is an hour early since April. She is right, I checked.',
          steps: [
            { think: 'An hour since April smells like daylight saving. The predictions are in UTC; something must add a fixed offset.' },
            { plan: ['> Find where the time zone is applied', 'Fix it', 'Check all 212 harbours'] },
            { run: 'grep', title: 'Search for the offset', args: { pattern: 'UTC_OFFSET' }, result: 'src/tides/predict.ts:41', ms: 380 },
            { run: 'edit', title: 'src/tides/predict.ts', files: ['src/tides/predict.ts +7 -3'] },
            {
              run: 'bash',
              title: 'Compare with the official tables',
              args: { command: 'npm run verify' },
              result: '212 harbours, largest difference 4 min',
              ms: 3400,
            },
            { plan: ['x Find where the time zone is applied', 'x Fix it', 'x Check all 212 harbours'] },
            {
              say: 'It was a fixed winter offset in `predict.ts`. The atlas now asks each harbour for its zone, and **all 212 harbours** agree with the official tables to within 4 minutes.\n\nWorth a note to the sailor?',
            },
          ],
        },
        {
          user: 'Yes, draft two sentences.',
          steps: [
            {
              say: 'Thank you for catching this: since April the atlas showed high water an hour early, because it kept winter time. It is corrected for every harbour as of today, and your next printout will be right.',
            },
          ],
        },
      ],
    },
  ],
};

/**
 * The five ideas are a single answer, and the line breaks inside the string make it a numbered
 * list. No tool runs in this story. Its 31 hours fall between the ages of the first two chores, 30
 * and 35.5.
 */
export const posters: Project = {
  path: '/Users/mara/projects/festival-posters',
  chores: {
    language: 'en',
    parts: {
      'type grid': 'grid.ts',
      'colour proofs': 'proofs.ts',
      'ticket stubs': 'stubs.svg',
      'font loader': 'fonts.ts',
      'export dialog': 'export.ts',
    },
  },
  stories: [
    {
      title: 'Five poster ideas for the lighthouse concert',
      hoursAgo: 31,
      turns: [
        {
          user: 'The concert is on the rocks below the lighthouse, at dusk. Five poster ideas, one line each.',
          steps: [
            {
              say: '1. The beam of light is the only place where text can be read.\n2. A score whose staves are the tide lines on the rock.\n3. Two colours: the sky at 21:04 and the sea at 21:04.\n4. The lighthouse, drawn as a metronome.\n5. A blank poster that glows in the dark.',
            },
          ],
        },
      ],
    },
  ],
};

/**
 * The title's two centimetres are the step from a 14 to a 16 centimetre base. The question gives
 * the sizes and the answer gives an angle for each, so a change to one side needs the other. Two
 * parts make 14 different chores.
 */
export const lamps: Project = {
  path: '/home/zhou/lamps',
  chores: { language: 'zh', parts: { 灯架图纸: 'drawings/stand.svg', 木料清单: 'wood.csv' } },
  stories: [
    {
      title: '底座宽两厘米够不够稳',
      hoursAgo: 51,
      turns: [
        {
          user: '灯架高 48 厘米，底座原来 14 厘米，加到 16 厘米够稳吗？',
          steps: [
            { run: 'read', title: 'drawings/stand.svg', ms: 300 },
            { say: '够。16 厘米的底座要倾斜 **18°** 才会倒，原来是 15°。再宽就放不进晓禾的包装盒了。' },
          ],
        },
      ],
    },
  ],
};
