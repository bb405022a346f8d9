// One row of each kind and state that a conversation may hold.
import type { RegisteredImage } from '../../src/features/control-plane/sessions/model/projection/session-records';
import type { ChatRow, ToolGroupItem } from '../../src/features/control-plane/sessions/model/rows/chat-row';

/**
 * Makes an image record from a name alone, without a picture behind it. The same name gives the
 * same record, so nothing here changes from one load to the next.
 */
const image = (name: string): RegisteredImage => {
  // The length of the name in hex, filled up with zeros to the 64 digits of a SHA-256. `首页.png`
  // has 6 characters and ends in 6, `购物车页.png` has 8 and ends in 8. Names of equal length would
  // share one digest, so images that must count as different need names of different lengths.
  const sha256 = name.length.toString(16).padStart(64, '0');
  // The digest doubles as the asset's id and as the end of its URL, so the three agree within a
  // record.
  return { mime: 'image/png', path: `/tmp/${name}`, name, size: 9000, sha256, assetId: sha256, url: `/assets/${sha256}` };
};

/**
 * Starts from a finished step of 800 ms and lays `more` over it last, so a caller can replace the
 * status, the time or even the title. A `think` step gets no `tool` field at all, as no tool ran;
 * for the others the icon's name is also the tool's.
 */
const step = (icon: ToolGroupItem['icon'], title: string, more: Partial<ToolGroupItem> = {}): ToolGroupItem => ({
  ...(icon === 'think' ? {} : { tool: icon }),
  icon,
  title,
  status: 'done',
  durationMs: 800,
  ...more,
});

/**
 * Nineteen steps: six written out, twelve generated reads and a last one with an image. The failed
 * run sits among finished ones, and its result has several lines, as has that of the search, which
 * begins with an empty line. The last step has both an image and an image error, so the two must
 * fit together.
 */
export const workSteps: readonly ToolGroupItem[] = [
  step('think', '思考：键盘弹出时布局高度没有变', { durationMs: 4000 }),
  step('read', 'src/checkout/Checkout.tsx', { durationMs: 200 }),
  step('search', '搜索 position: fixed', { durationMs: 300, result: '\n  3 处匹配\nsrc/checkout/CheckoutBar.tsx:14' }),
  step('edit', 'src/checkout/CheckoutBar.tsx', { fileChanges: [{ path: 'a', additions: 18, deletions: 6 }] }),
  step('write', 'src/checkout/useVisibleHeight.ts', { fileChanges: [{ path: 'b', additions: 27, deletions: 0 }] }),
  step('run', '运行结账测试', {
    status: 'error',
    durationMs: 3000,
    result: 'checkout.test.tsx  14 passed, 0 failed\n✓ 小屏手机：按钮在键盘上方',
  }),
  ...Array.from({ length: 12 }, (_, at) => step('read', `src/pages/${at}.tsx`, { durationMs: 100 })),
  step('tool', '截图', { images: [image('结账页截图.png')], imageError: '第二张没有保存' }),
];

/**
 * The count and the recent items are derived from `items`, so they can't disagree with it. For
 * `workSteps` that is a count of 19, with the read of `src/pages/11.tsx` and the screenshot as
 * recent; a single item is its own recent list. The status is fixed and does not follow the items.
 */
const group = (id: string, items: readonly ToolGroupItem[]): ChatRow => ({
  kind: 'tool-group',
  id,
  status: 'done',
  count: items.length,
  recent: items.slice(-2),
  items,
});

/**
 * Fields that the three subagent rows share. They spread it first and then write their own, so the
 * running one can replace the task, tool count and tokens. It has no id or status; a row must add
 * those. `as const` keeps `kind` a literal, which the union of rows needs.
 */
const subagent = { kind: 'subagent', task: '找出没有索引的慢查询', durationMs: 48_000, toolCount: 11, tokens: 22_900 } as const;

/**
 * Ids are unique across the list; a new row needs one of its own. Times taken from `Date.now()`
 * are fixed when the module loads, so the running subagent starts out at 84 seconds and grows from
 * there. The streaming answer stops inside an open `**`, as text does that is still arriving. The
 * two compaction rows belong together through `c1` and the same 168,000 tokens. The last row goes
 * through `unknown` because its kind is made up, which shows what becomes of a row that the screen
 * has no drawing for.
 */
export const sampleRows: readonly ChatRow[] = [
  {
    kind: 'user',
    id: 'u_1',
    parts: [
      { type: 'text', text: '顾客在 [泡茶计时](orvo-app://tea-timer) 里填完地址，结账按钮被键盘挡住了，点不到。' },
      { type: 'image', uri: 'data:image/png;base64,AAAA', name: '结账页截图.png' },
      { type: 'file', file: { name: '一份名字很长很长很长很长很长很长很长很长的报告.pdf' } },
    ],
  },
  group('grp_1', workSteps),
  group('grp_2', [step('think', '思考', { status: 'running', startedAt: Date.now() })]),
  {
    kind: 'assistant',
    id: 't_1_p',
    text: '修好了，键盘弹出时按钮会停在键盘上方。\n\n原因：`CheckoutBar` 用了固定定位，高度按整个窗口算。现在它跟随可见区域，三种屏幕都试过。',
    streaming: false,
    turnTiming: { startedAt: 1, endedAt: 72_001, durationMs: 72_000 },
  },
  { kind: 'user', id: 'opt_a', parts: [{ type: 'text', text: '正在路上' }], deliveryState: 'sending' },
  { kind: 'user', id: 'opt_b', parts: [{ type: 'text', text: '商品详情页也一样处理吧，先挑 20 张给我看看效果。' }], unconfirmed: true },
  { kind: 'user', id: 'opt_c', parts: [{ type: 'text', text: '索引加好以后，顺便看一下昨天最慢的十条查询。' }], failed: true },
  {
    kind: 'assistant',
    id: 't_2_p',
    text: '还有两处值得留意：\n- 收货地址页用的是旧组件，我没有动它\n- 横屏时键盘更高，**按钮会',
    streaming: true,
  },
  { kind: 'held', id: 'h_1', text: '转换完以后，把首页的加载时间也量一下。', queue: 'followUp' },
  { kind: 'held', id: 'h_2', text: '原图放到 assets/originals，不要覆盖。', queue: 'steer' },
  { kind: 'held', id: 'h_sending_3', text: '再看一眼', queue: 'sending' },
  { kind: 'task-spawn', id: 'ts_1', status: 'running', title: '派生 3 个子代理并行处理', count: 3, totalCalls: 31, totalTokens: 84_200 },
  {
    ...subagent,
    id: 'sa_1',
    subagentId: '1',
    status: 'running',
    nickname: '接口',
    task: '用十倍流量压测下单接口',
    startedAt: Date.now() - 84_000,
    toolCount: 16,
    tokens: 41_600,
    currentTool: 'bash',
    currentToolDetail: 'k6 run load/checkout.js',
  },
  {
    ...subagent,
    id: 'sa_2',
    subagentId: '2',
    status: 'done',
    nickname: '数据库',
    identity: 'explorer',
    lastText: '订单表缺少按时间的索引，最慢的查询 2.3 秒',
  },
  { ...subagent, id: 'sa_3', subagentId: '3', status: 'error', nickname: '前端', summary: '构建没有完成：找不到 icons.woff2' },
  { kind: 'compact', id: 'cp_1', fromTokens: 168_000, toTokens: 12_000, compactionId: 'c1' },
  {
    kind: 'compaction-summary',
    id: 'cs_1',
    summary:
      '目标：网站在双十一扛住十倍访问量。已完成数据库、接口、前端三项检查。决定先给订单表加索引，再按商品加锁，最后拆分图标字体。上线前需要用户确认。还有第四行，平时看不到，要点一下才会出现。',
    tokensBefore: 168_000,
    compactionId: 'c1',
  },
  {
    kind: 'todo',
    id: 'td_1',
    items: [
      { content: 'a', status: 'completed' },
      { content: 'b', status: 'done' },
      { content: 'c', status: 'in_progress' },
    ],
  },
  { kind: 'permission', id: 'p_1', tool: 'bash', decision: 'always' },
  { kind: 'permission', id: 'p_2', tool: 'web_fetch', decision: 'deny' },
  { kind: 'question', id: 'q_1', question: '哪种格式？', answered: true, outcome: 'answered', answerPreview: 'WebP' },
  { kind: 'question', id: 'q_2', question: '要不要顺便处理详情页里的图片？它们占了流量的另外一半。', answered: false },
  { kind: 'notice', id: 'n_1', text: '磁盘只剩 2.1 GB，转换图片时可能不够用', noticeKey: 'notice.warning' },
  {
    kind: 'notice',
    id: 'n_2',
    text: '来自扩展的一条很长的消息，长得一行怎么也放不下，所以末尾要被截断，点开才看得到全部。',
    customType: 'irc',
    attribution: 'bot',
  },
  {
    kind: 'job',
    id: 'j_1',
    jobs: [
      { jobId: '1', label: 'npm run images', durationMs: 100_000 },
      { jobId: '2', label: '上传原图到 assets/originals', durationMs: 45_000 },
    ],
    segments: [{ format: 'text', text: '640 images converted', truncated: true }],
  },
  { kind: 'error', id: 'err_1', cls: 'credits_required', text: '本次请求需要 12 积分，账户余额 9 积分。' },
  {
    kind: 'error',
    id: 'err_2',
    cls: 'provider_quota',
    providerId: 'tidewater',
    text: '403 {"error":{"type":"usage_limit_reached","message":"Monthly limit reached","resets_at":1798761600}}',
  },
  { kind: 'error', id: 'err_3', cls: 'generic', text: '模型服务暂时没有响应，请稍后重试。' },
  { kind: 'image', id: 'att_1', uri: 'https://example.com/%E5%9B%BE.png', name: '对比图.png' },
  { kind: 'image-group', id: 'ig_1', sessionId: 's', images: [image('首页.png'), image('购物车页.png')], tools: [] },
  { kind: 'fallback', id: 'f_1', rawType: 'terminal:max_turns', text: '这一轮达到了步数上限，已经停下。' },
  { kind: 'fallback', id: 'f_2', rawType: 'part:canvas', text: '未支持的内容块 canvas' },
  { kind: 'hologram', id: 'x_1' } as unknown as ChatRow,
];
