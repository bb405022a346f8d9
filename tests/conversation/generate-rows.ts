// Conversations of any length, the same for the same seed: Chinese and English markdown, and tool work between the answers.
import { createSeededRandom } from '../../lib/random';
import type { ChatRow } from '../../src/features/control-plane/sessions/model/rows/chat-row';

const sentences = [
  '修好了，键盘弹出时按钮会停在键盘上方。',
  '**原因：**`CheckoutBar` 用了固定定位，高度按整个窗口算。',
  'The migration can run during business hours, because it locks no table.',
  '现在它跟随可见区域，三种屏幕都试过，见 [记录](https://example.com/log)。',
  'Orders per second went from 340 to about **1,900**.',
  '要不要顺便把优惠券输入框也改成同样的做法？',
];
const blocks = [
  '- 给订单表加索引\n- 库存改为按商品加锁\n- 图标改成按需加载',
  '```ts\nconst height = useVisibleHeight()\nreturn height - BAR_HEIGHT\n```',
  '> 测试库上用了 3.1 秒，正式库大约是它的 40 倍。',
  '| 接口 | 现在 | 改完 |\n|---|---|---|\n| GET /orders | 2,310 ms | 9 ms |\n| POST /checkout | 480 ms | 120 ms |',
  '### 下一步',
];

export function createWriter(seed: number) {
  const random = createSeededRandom(seed);
  const pick = (list: readonly string[]) => list[Math.floor(random() * list.length)] ?? '';
  const paragraph = () =>
    random() < 0.3 ? pick(blocks) : Array.from({ length: 1 + Math.floor(random() * 4) }, () => pick(sentences)).join('');
  /** At least so many characters of an answer. */
  const answer = (length: number) => {
    let text = paragraph();
    while (text.length < length) text += `\n\n${paragraph()}`;
    return text;
  };
  const row = (index: number): ChatRow => {
    const id = String(index);
    if (index % 10 < 3) {
      const items = Array.from({ length: 1 + Math.floor(random() * 6) }, () => ({
        tool: 'read',
        icon: 'read' as const,
        title: 'src/checkout/CheckoutBar.tsx',
        status: 'done' as const,
        durationMs: 800,
      }));
      return { kind: 'tool-group', id: `grp_${id}`, status: 'done', count: items.length, recent: items.slice(-2), items };
    }
    if (index % 10 < 6) return { kind: 'user', id: `u_${id}`, parts: [{ type: 'text', text: pick(sentences) }] };
    return { kind: 'assistant', id: `t_${id}`, text: answer(60 + random() * 500), streaming: false };
  };
  return { answer, row };
}
