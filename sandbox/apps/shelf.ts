// The mini apps that there are: what they say of themselves, and what each is good for when the app is tried.
import { readFileSync } from 'node:fs';
import type { JsonRecord } from '../../lib/json';

/**
 * The optional fields mark departures from the ordinary: left out, an app is public, comes from
 * the market, has a drawn SVG icon and carries no ballast.
 */
export interface MiniApp {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly colour: string;
  readonly sign: string;
  readonly tags: readonly string[];
  readonly downloads: number;
  /** What stands between the page's frame and its end, for this version of it. */
  readonly page: (version: string) => string;
  readonly pages?: readonly { readonly id: string; readonly title: string; readonly kind?: 'detail' }[];
  readonly capabilities?: readonly string[];
  /** What it lets others open in it. */
  readonly interactions?: readonly JsonRecord[];
  /** How many bytes lie beside its page. */
  readonly ballast?: number;
  /** It is on computers from the start. */
  readonly isInstalled?: boolean;
  readonly hasMobileUi?: boolean;
  /**
   * Left out means public. The market's access answer lists a private app as well, but allows it
   * to its author alone.
   */
  readonly visibility?: 'private';
  /** It did not come from the market. */
  readonly source?: string;
  /**
   * Picks the branch in iconOf: a picture made from the id, an SVG with an XML prolog, or no icon
   * at all. Left out, it is a bare SVG of colour and sign.
   */
  readonly icon?: 'png' | 'xml' | 'none';
  /** Where the market's icon lies: with the account service, with a stranger, or nowhere any more. */
  readonly iconAt?: 'account' | 'elsewhere' | 'gone';
}

const MEBIBYTE = 1_048_576;
/**
 * Gives back a function, so the file is read when a package is built and not when the shelf loads.
 * Replace with a plain string changes the first {version} alone; a page that names it twice would
 * keep the second as it is.
 */
const pageFrom = (name: string) => (version: string) =>
  readFileSync(new URL(`./pages/${name}.html`, import.meta.url), 'utf8').replace('{version}', version);

/**
 * Ids have to be unique here and must not look like "many-7", because appBy takes the first match.
 * The openers in system-apps.ts also name some of these ids, so renaming one means changing it
 * there too.
 */
export const shelf: readonly MiniApp[] = [
  {
    id: 'lantern-stock',
    name: '灯笼库存',
    description: '看看每款灯笼还剩几盏',
    colour: '#c8502f',
    sign: '灯',
    tags: ['工具', '小店', 'mobile'],
    downloads: 312,
    page: () => '<p>荷塘：<b>18</b> 盏<br>竹影：<b>7</b> 盏<br>月兔：<b>0</b> 盏，周四补货</p>',
    isInstalled: true,
    iconAt: 'account',
  },
  {
    id: 'tea-timer',
    name: '泡茶计时',
    description: '每种茶都刚刚好',
    colour: '#3f7d4e',
    sign: '茶',
    tags: ['生活', 'mobile'],
    downloads: 1204,
    // The countdown runs from 120, which is the two minutes in the text: the first tick shows 119,
    // and at 0 the interval clears itself. The bare t is the paragraph, since browsers make
    // elements with an id reachable as globals. Inner quotes are written as &quot; because the
    // attribute itself stands in double quotes.
    page: () =>
      '<p id="t">龙井：80 度，2 分钟</p><button onclick="let s=120;const i=window.setInterval(()=>{t.textContent=--s+&quot; 秒&quot;;if(!s)clearInterval(i)},1000)">开始</button>',
    isInstalled: true,
    icon: 'png',
    iconAt: 'elsewhere',
  },
  {
    id: 'word-garden',
    name: 'Word Garden',
    description: 'One new word a day, in a sentence worth keeping',
    colour: '#5a55b5',
    sign: 'W',
    tags: ['learning', 'mobile'],
    downloads: 980,
    page: () => '<p><b>petrichor</b><br>The smell of rain on dry ground.</p>',
    iconAt: 'gone',
  },
  {
    id: 'echo',
    name: '回声',
    description: 'Every call that a page can make, with a button each',
    colour: '#1f7a8c',
    sign: '回',
    tags: ['developers', 'mobile'],
    downloads: 41,
    page: pageFrom('echo'),
    pages: [
      { id: 'calls', title: '调用' },
      { id: 'notes', title: '便签' },
      { id: 'detail', title: '详情', kind: 'detail' },
    ],
    capabilities: ['album', 'camera', 'file', 'microphone', 'storage', 'storage-file', 'app-launch'],
    isInstalled: true,
    icon: 'xml',
  },
  {
    id: 'links',
    name: '链接目录',
    description: 'What other apps can open, and how',
    colour: '#8a6d1d',
    sign: '链',
    tags: ['developers', 'mobile'],
    downloads: 12,
    page: pageFrom('links'),
    interactions: [
      {
        action: 'view',
        description: 'Shows a page, and marks a row of it',
        pages: [
          { id: 'a', description: 'The first list' },
          { id: 'b', description: 'The second list' },
        ],
        params: { type: 'object', properties: { select: { type: 'string' } } },
        examples: ['orvo-app://links/view?page=b&select=row-3'],
      },
      {
        action: 'note/add',
        description: 'Writes a line',
        params: {
          type: 'object',
          properties: { text: { type: 'string', minLength: 1, maxLength: 200 } },
          required: ['text'],
          additionalProperties: false,
        },
        examples: ['orvo-app://links/note/add?text=hello'],
      },
    ],
    isInstalled: true,
  },
  {
    id: 'stubborn',
    name: '不肯走',
    description: 'Never answers when the user goes back',
    colour: '#7a2f2f',
    sign: '顽',
    tags: ['developers', 'mobile'],
    downloads: 3,
    page: pageFrom('stubborn'),
    isInstalled: true,
    icon: 'none',
  },
  {
    id: 'family-budget',
    name: '家庭账本',
    description: '只给家里人看',
    colour: '#365f9c',
    sign: '账',
    tags: ['生活', 'mobile'],
    downloads: 2,
    // The market still answers listed: true for this one, with allowed: false for whoever is not
    // the author.
    page: () => '<p>本月还剩 <b>¥1,280</b></p>',
    isInstalled: true,
    visibility: 'private',
  },
  {
    id: 'workbench',
    name: '我的小工具',
    description: '在这台电脑上自己写的',
    colour: '#4b5563',
    sign: '自',
    tags: ['mobile'],
    downloads: 0,
    // Its source makes the market answer "not_listed", the opposite case to the private app above,
    // which is listed but closed.
    page: () => '<p>还在写。</p>',
    isInstalled: true,
    source: 'local',
  },
  {
    id: 'desk-backup',
    name: '夜间备份',
    description: '只在电脑上有界面',
    colour: '#2d4a3e',
    sign: '备',
    tags: ['工具'],
    downloads: 530,
    // Besides hasMobileUi being false, the tags lack "mobile", unlike those of the other apps on
    // the shelf.
    page: () => '<p>电脑上的界面</p>',
    isInstalled: true,
    hasMobileUi: false,
  },
  {
    id: 'sea-charts',
    name: 'Sea charts',
    description: 'Three mebibytes: too large for the way through the cloud',
    colour: '#1b5e7a',
    sign: 'S',
    tags: ['maps', 'mobile'],
    downloads: 77,
    // The ballast is 3,145,728 bytes and is stored uncompressed, so the archive ends up slightly
    // larger than that, and its base64 text is more than 4,194,304 characters long.
    page: () => '<p>Bergen, Askøy, Sotra.</p>',
    ballast: 3 * MEBIBYTE,
  },
  {
    id: 'film-shelf',
    name: '影片柜',
    description: '20 MiB，安装要等一会儿',
    colour: '#51307a',
    sign: '影',
    tags: ['娱乐', 'mobile'],
    downloads: 640,
    // The ballast comes to 20,971,520 - 8,192 = 20,963,328 bytes. Those 8,192 bytes have to hold
    // the page and the zip's own headers, so a much longer page would push the archive over 20
    // MiB.
    page: () => '<p>今晚看什么？</p>',
    // The most that a phone takes, with room for the page.
    ballast: 20 * MEBIBYTE - 8192,
  },
];

/** For whoever wants to see many at once. */
export const manyApps: readonly MiniApp[] = Array.from({ length: 60 }, (_, at) => ({
  id: `many-${at + 1}`,
  name: `应用 ${at + 1}`,
  description: `第 ${at + 1} 个`,
  colour: `hsl(${at * 6} 50% 40%)`,
  sign: String(at + 1),
  tags: ['mobile'],
  downloads: at,
  // The page shows the same number as the id, name and sign: at 0 gives many-1 with hue 0 and no
  // downloads, at 59 gives many-60 with hue 354 and 59 downloads.
  page: () => `<p>${at + 1}</p>`,
}));

/**
 * Looks through the shelf first and then the numbered apps. An unknown id, the empty one included,
 * gives undefined, and callers turn that into their own kind of refusal.
 */
export const appBy = (id: string): MiniApp | undefined => [...shelf, ...manyApps].find((app) => app.id === id);
