// Everything that the assistant can ask its user: permissions short and long, questions old and new, a form with every control.
import type { AskedOption, AskedQuestion, Step } from './step';

/**
 * Builds the steps in which the assistant waits for its user, looked up by word in `askingSteps`.
 * This helper makes a form question whose name is also its id, and whatever is in `more` overrides
 * the defaults. The same `controls` serve twice: plain as `form`, and as `layout` with the page
 * description attached to the first question only. That description points to fields by name, so a
 * renamed field must be renamed there as well. Setting `control` is what makes `needsForm` true;
 * the older `questions` step leaves it out.
 */
const field = (name: string, control: string, question: string, more: Partial<AskedQuestion> = {}): AskedQuestion => ({
  id: name,
  name,
  form: 1,
  control,
  question,
  options: [],
  ...more,
});

/**
 * The options differ on purpose in what they carry: a bare one, one with a description and one
 * that is disabled. Each has a `value` beside its label, and the default of the `room` field names
 * that value, `hall`, not the label.
 */
const rooms: readonly AskedOption[] = [
  { label: '玄关', value: 'hall' },
  { label: '茶室', value: 'tea-room', description: '灯光要暖，亮度减半' },
  { label: '院子', value: 'yard', description: '雨季不能用', disabled: true },
];

/**
 * Defaults are a single text for typed fields and a list for choices; `askResult` takes both. Left
 * unanswered, `count` reports the custom input `2`, `extras` its one preselected label, `paper` an
 * empty selection and `name` an empty text. The first entry carries the layout, so the order
 * matters.
 */
const controls: readonly AskedQuestion[] = [
  field('name', 'text', '收件人', { required: true, maxLength: 40, placeholder: '姓名' }),
  field('mail', 'email', '邮箱', { required: true, defaultValue: 'xiaohe@example.com' }),
  field('shop', 'url', '店铺网址', { placeholder: 'https://' }),
  field('count', 'number', '数量', { defaultValue: '2', min: 1, max: 20, step: 1 }),
  field('day', 'date', '送达日期', { min: '2027-01-02', max: '2027-12-31' }),
  field('room', 'radio', '放在哪里？', { options: rooms, defaultValue: ['hall'], other: true }),
  field('extras', 'checkbox', '还需要什么？', {
    options: [{ label: '备用灯泡' }, { label: '礼盒' }, { label: '手写卡片' }],
    multi: true,
    defaultValue: ['礼盒'],
  }),
  field('paper', 'select', '灯面', { options: [{ label: '宣纸' }, { label: '绢面' }, { label: '羊皮纸' }], required: true }),
  field('note', 'textarea', '留言', { maxLength: 200, group: '卡片' }),
  field('order', 'hidden', '订单号', { defaultValue: 'ord-1042' }),
];

/**
 * Gives headings, table cells and list items one common shape, a list of spans. A bare string
 * becomes a span without a style, and a styled one passes through as it is, so both can be mixed
 * in one call.
 */
const text = (...spans: readonly (string | { readonly text: string; readonly style: string })[]) =>
  spans.map((span) => (typeof span === 'string' ? { text: span } : span));

/**
 * Goes into the layout as markup, not as an image source. The body spans 38 to 82 across and 12 to
 * 68 down, so the two strokes at 60 sit in its middle and touch its edges; moving one means moving
 * the other.
 */
const lantern =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 80"><rect x="38" y="12" width="44" height="56" rx="20" fill="#c8502f"/>' +
  '<path d="M60 2 V12 M60 68 V78" stroke="#7a5a3a" stroke-width="3"/></svg>';
/**
 * A picture held in its own address, so it needs no network, unlike the photo that follows it in
 * the layout.
 */
const dot = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';

/** The engine lays the form out itself: with headings, a table, pictures and a frame around what belongs together. */
const layout = {
  version: 1,
  sections: [
    {
      title: text('订单确认'),
      fieldset: false,
      blocks: [
        { kind: 'text', heading: false, spans: text('请核对后提交，', { text: '提交后立即发货', style: 'strong' }, '。') },
        {
          kind: 'table',
          headerRows: 1,
          rows: [
            [text('款式'), text('单价'), text('库存')],
            [text('荷塘'), text('¥128'), text('18')],
            [text('月兔'), text('¥168'), text({ text: '0', style: 'em' })],
          ],
        },
        { kind: 'svg', markup: lantern, alt: '灯笼示意图' },
        { kind: 'image', src: dot, alt: '色样' },
        { kind: 'image', src: 'https://img.example.com/lotus.png', alt: '荷塘款实拍' },
        ...['name', 'mail', 'shop', 'count', 'day'].map((name) => ({ kind: 'field', name })),
      ],
    },
    {
      title: text('包装'),
      fieldset: true,
      blocks: [
        { kind: 'list', ordered: true, items: [text('先包灯面'), text('再装', { text: 'box-L', style: 'code' })] },
        { kind: 'pre', text: 'box-L  42 × 30 × 30 cm' },
        ...['room', 'extras', 'paper', 'note'].map((name) => ({ kind: 'field', name })),
      ],
    },
  ],
};

/**
 * Long by its lines, where `oneLine` is long by its width: 5 + 17 × 36 = 617 characters, cut to
 * 601. `set -e` has to come first, since it stops the script at a failed test or build before
 * anything is copied out. `-f` makes `curl` fail on an HTTP error, which then becomes the result
 * of the whole script.
 */
const script = [
  'set -e',
  'cd ~/code/lantern-shop',
  'git pull',
  'npm ci',
  'npm test',
  'npm run build',
  'rsync -a dist/ shop:/srv/www',
  'ssh shop restart',
  'curl -f https://shop.example.com',
];

/** By the word that asks for it. */
export const askingSteps = {
  permission: {
    run: 'bash',
    title: '删除临时文件',
    args: { command: 'rm -rf tmp/' },
    needs: '删除 tmp/ 里的 2,310 个文件',
    result: '已删除',
    answered: 'allow',
  },
  script: { run: 'deploy', title: '发布网站', args: { command: script.join('\n') }, needs: '发布到正式环境', result: '已发布' },
  oneLine: {
    run: 'fetch',
    title: '下载图片',
    args: { command: `curl ${'https://img.example.com/lantern.png '.repeat(17)}`.slice(0, 601) },
    needs: '一次下载 17 张图片',
    result: '17 张',
  },
  choice: {
    choose: '用哪一个分支发布？',
    body: '两个分支的测试都通过了。',
    answered: 'main',
    from: [
      { label: 'main', description: '已审核' },
      { label: 'next', description: '多两个新功能' },
    ],
  },
  several: { choose: '哪些页面一起更新？', from: [{ label: '首页' }, { label: '购物车' }, { label: '关于我们' }], several: true },
  text: { choose: '给这次发布起个名字', body: '会显示在更新日志里。' },
  questions: {
    answered: {
      answers: [
        { id: 'when', selectedOptions: ['今晚十点'] },
        { id: 'who', selectedOptions: ['客服', '仓库'] },
      ],
    },
    ask: [
      {
        id: 'when',
        question: '什么时候上线？',
        header: '时间',
        options: [{ label: '现在' }, { label: '今晚十点', description: '访问量最低' }, { label: '下周一' }],
        recommended: 1,
      },
      { id: 'who', question: '通知谁？', multi: true, options: [{ label: '客服' }, { label: '仓库' }, { label: '所有人' }] },
    ],
  },
  form: { ask: controls },
  layout: { ask: controls.map((control, at) => (at === 0 ? { ...control, document: layout } : control)) },
  hurry: {
    ask: [field('agree', 'radio', '5 秒后自动继续，要改吗？', { options: [{ label: '继续' }, { label: '停下' }], defaultValue: ['继续'] })],
    timeout: 5000,
  },
} as const satisfies Readonly<Record<string, Step>>;

/** The oldest engines know questions only. */
export const needsForm = (step: Step) => 'ask' in step && step.ask.some(({ control }) => control !== undefined);
