// A shop for lanterns. Its sessions have a bit of everything: pictures, questions, helpers, failures, and one that is very long.
import type { Project, Turn } from './project';

/**
 * The pieces are joined before the split, so each row but the last ends in a space: without it the
 * last name of one row and the first of the next would become one name, and a doubled space would
 * give an empty one. The count sets the length of the long session: one turn per name and a table
 * turn after each fifth, so 52 names give 52 + 10 = 62 turns. Position also decides material, room
 * and diameter, so a name put in the middle changes the text of those after it.
 */
const lanterns = (
  '荷塘 竹影 月兔 锦鲤 梅雪 青瓷 流萤 橘灯 鹊桥 山茶 琉璃 听雨 松烟 石榴 云鹤 海棠 ' +
  '墨梅 金桂 白露 霜叶 渔火 乌篷 蒲扇 杏花 麦浪 星河 栀子 莲蓬 风筝 陶埙 银杏 雪松 ' +
  '芦苇 晨雾 红豆 棋子 桑叶 浮萍 铜镜 纸鸢 秋千 糖画 南瓜 蝉翼 砚台 马灯 春笋 蜡梅 ' +
  '茉莉 竹马 清荷 暮云'
).split(' ');
/**
 * Taken in turn by a lantern's position, so a material comes back every four lanterns. Changing
 * the number of entries reshuffles the texts of the whole session, while appending a name to the
 * lanterns leaves the earlier ones as they were.
 */
const materials = ['宣纸', '绢面', '竹编', '羊皮纸'];
/**
 * Six rooms run against four materials, so the pair of both repeats after 12 lanterns. As both
 * lengths are even, position parity ties them together and 12 of the 24 possible pairs occur; a
 * fifth material would bring out all 30 pairs over 30 lanterns.
 */
const rooms = ['玄关', '茶室', '阳台', '床头', '书桌旁', '院子里'];

/** One long session of small turns: what scrolling back through history is for. */
const copywriting: readonly Turn[] = lanterns.flatMap((name, at): Turn[] => {
  // The remainder keeps the index inside the list, so the empty text would appear only if the list
  // itself were emptied. At position 8 the remainder is 0 and the first material comes round
  // again.
  const material = materials[at % materials.length] ?? '';
  // Counted apart from the material, from the same position. Position 7 (橘灯) gives 7 % 4 = 3, 羊皮纸,
  // and 7 % 6 = 1, 茶室; its diameter is 22 + 28 % 30 = 50, the largest there is, and position 8
  // drops back to 22 + 32 % 30 = 24.
  const room = rooms[at % rooms.length] ?? '';
  return [
    {
      user: `下一款：${name}，${material}，直径 ${22 + ((at * 4) % 30)} 厘米。`,
      steps: [
        {
          say: `**${name}**\n\n${material}的纹理透出暖光，放在${room}，一盏就够安静。\n\n_关键词：${name}灯笼、${material}、${room}灯_`,
        },
      ],
    },
    ...(at % 5 === 4
      ? [
          {
            user: '这几款写进表格吧。',
            steps: [
              { run: 'edit', title: 'content/lanterns.csv', files: [`content/lanterns.csv +${at + 1} -0`], ms: 400 },
              { say: `写好了，表格里现在有 ${at + 1} 款。` },
            ],
          },
        ]
      : []),
  ];
});

/** What was said until then has left the assistant's memory, and can be read in an archive of several pages. */
const summedUp: readonly Turn[] = [
  {
    user: '还有几款没写？',
    steps: [
      { compact: '用户在为灯笼逐款写文案：一句氛围、一处摆放、三个关键词，每五款写进表格。', from: 152_000, to: 11_400 },
      { say: '都写完了，表格里一款不少。' },
    ],
  },
];

const photo = (label: string) =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="390" height="520"><rect width="390" height="520" fill="#f6efe6"/><rect x="24" y="300" width="342" height="56" rx="12" fill="#c8502f" opacity=".35"/><rect y="330" width="390" height="190" fill="#cfd2d8"/><text x="195" y="430" font-family="sans-serif" font-size="22" text-anchor="middle" fill="#555">${label}</text></svg>`,
  )}`;

/**
 * The stories need not be in order of time, since seed sets the clock anew for each from its
 * hoursAgo. A part written here starts at p_1, because seed gives the user's own text the id p_0.
 * The question about picture formats carries no answered field, so seed has no reply for it and
 * leaves that turn open with the steps after it still to play; a turn or mark added behind such a
 * question would not be seeded. The compaction mark is placed by its own hoursAgo: 27 - 26.995
 * hours is 18 seconds after its story begins.
 */
export const lanternShop: Project = {
  path: '/Users/xiaohe/code/lantern-shop',
  chores: {
    language: 'zh',
    parts: {
      购物车: 'src/cart/Cart.tsx',
      订单列表: 'src/orders/OrderList.tsx',
      优惠券: 'src/coupons/rules.ts',
      商品搜索: 'src/search/index.ts',
      收货地址: 'src/address/AddressForm.tsx',
      物流追踪: 'src/shipping/track.ts',
      会员积分: 'src/members/points.ts',
      首页轮播: 'src/home/Carousel.tsx',
    },
  },
  stories: [
    {
      title: '结账按钮被键盘挡住',
      hoursAgo: 1.2,
      turns: [
        {
          user: '顾客说在手机上填完地址，结账按钮被键盘挡住了，点不到。截图在这里。',
          parts: [
            {
              id: 'p_1',
              kind: 'image',
              image: { mime: 'image/svg+xml', name: '截图.svg', url: photo('键盘盖住了按钮') },
            },
          ],
          steps: [
            { think: '按钮大概是固定定位的。键盘弹出时可见区域变小，但布局高度没有变，所以按钮留在键盘下面。先确认一下布局代码。' },
            { plan: ['> 找到按钮的布局', '让按钮跟着可见区域走', '在三种屏幕上测试'] },
            { run: 'read', title: 'src/checkout/Checkout.tsx', ms: 350 },
            { run: 'grep', title: '搜索 position: fixed', args: { pattern: 'position: fixed' }, result: '3 处匹配', ms: 420 },
            { say: '找到了：`CheckoutBar` 用了固定定位，高度按整个窗口算。我改成跟随可见区域。' },
            {
              run: 'edit',
              title: 'src/checkout/CheckoutBar.tsx',
              files: ['src/checkout/CheckoutBar.tsx +18 -6', 'src/checkout/useVisibleHeight.ts +27 -0'],
            },
            { plan: ['x 找到按钮的布局', 'x 让按钮跟着可见区域走', '> 在三种屏幕上测试'] },
            {
              run: 'bash',
              title: '运行结账测试',
              args: { command: 'npm test -- checkout' },
              result: '14 passed, 0 failed',
              ms: 2600,
            },
            { plan: ['x 找到按钮的布局', 'x 让按钮跟着可见区域走', 'x 在三种屏幕上测试'] },
            {
              say:
                '修好了，键盘弹出时按钮会停在键盘上方。\n\n' +
                '| 屏幕 | 以前 | 现在 |\n|---|---|---|\n| 小屏手机 | 挡住 | 可见 |\n| 大屏手机 | 挡住一半 | 可见 |\n| 平板 | 可见 | 可见 |\n\n' +
                '核心改动只有几行：\n\n```ts\nconst height = useVisibleHeight()\nreturn <Bar style={{ top: height - BAR_HEIGHT }} />\n```\n\n' +
                '要不要顺便把优惠券输入框也改成同样的做法？它有同一个问题。',
            },
          ],
        },
        {
          user: '好，一起改。',
          steps: [
            { run: 'edit', title: 'src/coupons/CouponField.tsx', files: ['src/coupons/CouponField.tsx +5 -9'], ms: 800 },
            { say: '也改好了。优惠券输入框现在复用同一个 `useVisibleHeight`，反而少了 4 行代码。' },
          ],
        },
      ],
    },
    {
      title: '商品图片换成哪种格式',
      hoursAgo: 0.3,
      turns: [
        {
          user: '首页图片太大了，流量费涨了一倍。帮我换一种更小的格式。',
          steps: [
            { run: 'bash', title: '统计图片大小', args: { command: 'du -sh public/lanterns' }, result: '412M\tpublic/lanterns', ms: 700 },
            {
              say: '一共 **412 MB**，其中九成是未压缩的大图。我用 20 张样图试了两种格式，都能小很多，但取舍不同，需要你来定。',
            },
            {
              ask: [
                {
                  id: 'format',
                  question: '商品图片换成哪种格式？',
                  options: [
                    { label: 'AVIF', description: '约 38 MB，最小；很旧的手机要另备一份 JPEG' },
                    { label: 'WebP', description: '约 61 MB，几乎所有手机都能显示' },
                    { label: '先不换，只压缩 JPEG', description: '约 120 MB，最稳妥' },
                  ],
                },
              ],
            },
            { run: 'bash', title: '转换 640 张图片', args: { command: 'npm run images' }, ms: 4200, result: '640 张已转换' },
            { say: '按你的选择转换完了，首页从 **9.4 MB** 降到 **0.9 MB**。原图保留在 `assets/originals`，随时可以换回来。' },
          ],
        },
      ],
    },
    { title: '给灯笼写商品文案', hoursAgo: 20, turns: [...copywriting, ...summedUp] },
    {
      title: '双十一前的性能检查',
      hoursAgo: 27,
      // Between the two turns, so that there is something in its archive.
      marks: { compactions: [{ id: 'c1', hoursAgo: 26.995, reason: 'auto', tokensBefore: 168_400 }] },
      turns: [
        {
          user: '双十一快到了，全面检查一下网站能不能扛住平时十倍的访问量。',
          steps: [
            { think: '可以分开查：数据库、接口、前端。三部分互不依赖，交给子代理同时做更快。' },
            {
              spawn: '并行检查三个部分',
              agents: [
                { name: '数据库', task: '找出没有索引的慢查询', summary: '订单表缺少按时间的索引，最慢的查询 2.3 秒' },
                { name: '接口', task: '用十倍流量压测下单接口', summary: '每秒 340 单时开始超时，瓶颈在库存锁' },
                { name: '前端', task: '检查首屏体积和缓存', summary: '首屏 1.8 MB，图标字体占了三分之一' },
              ],
            },
            {
              say:
                '结论：**现在扛不住，但三处小改动就够。**\n\n' +
                '1. 给订单表加索引，最慢的查询从 2.3 秒降到 9 毫秒。\n' +
                '2. 库存改为按商品加锁，每秒能处理约 1,900 单。\n' +
                '3. 图标改成按需加载，首屏小三分之一。\n\n' +
                '按排队论估算，平均等待时间 $W = \\frac{1}{\\mu - \\lambda}$，改完后十倍流量下约 **40 毫秒**。\n\n' +
                '```mermaid\nflowchart LR\n  顾客 --> 网关 --> 下单\n  下单 --> 库存[(库存)]\n  下单 --> 订单[(订单)]\n```',
            },
          ],
        },
        {
          user: '先做第一条，上线前给我看一下。',
          steps: [
            {
              run: 'bash',
              title: '在测试库上加索引',
              args: { command: 'npm run migrate -- --env staging' },
              result: 'orders_by_time: ok',
              ms: 3100,
            },
            { fail: '模型服务暂时没有响应，请稍后重试。' },
          ],
        },
      ],
    },
  ],
};
