/*
 * Renders one long answer in a bubble, to see how headings, code, tables, lists, quotes, links,
 * pictures, formulas and raw HTML look together. The text goes whole to `Markdown`, and the link
 * definitions found in it by `cutMarkdown` go along as a separate prop.
 */
import { ScrollView, View } from 'react-native';
import { cutMarkdown } from '../../src/components/rich-text/cut-markdown';
import { Markdown } from '../../src/components/rich-text/Markdown';
import { makeStyles } from '../../src/theme/make-styles';

/**
 * A template literal: backticks need a backslash, and a backslash in a formula has to be doubled,
 * so `\\frac` arrives as `\frac`. The prices use the same dollar sign as the formula before them.
 * The last line defines the target that `[脚注][1]` refers to.
 */
const text = `# 一级标题 Heading
也改好了。优惠券输入框现在复用同一个 \`useVisibleHeight\`，反而**少了 4 行代码**，*而且*~~更慢~~更快：

\`\`\`tsx
const height = useVisibleHeight()
return (
  <Bar style={{ top: height - BAR_HEIGHT }}>
    <CheckoutButton disabled={!address.complete} />
  </Bar>
)
\`\`\`

## 二级标题
| 接口 | 现在 | 改完 | 十倍流量时 |
|---|--:|--:|:-:|
| GET /orders | 2,310 ms | 9 ms | 14 ms |
| POST /checkout | 480 ms | 120 ms | 205 ms |

### 三级标题
1. 给订单表加索引，最慢的查询从 2.3 秒降到 9 毫秒。
2. 库存改为按商品加锁，每秒能处理约 1,900 单。
   - [x] 写好迁移
   - [ ] 在正式库执行
     与后面一段

> 测试库上用了 3.1 秒。正式库大约是它的 **40 倍**，请选一个清静的时段。

完整的压测记录在 [docs/load-test.md](docs/load-test.md) 和 https://example.com/压测?q=1。见[脚注][1]。

![结账页截图](out/checkout.png)

能量 $E_1 = m*c^2*k$，价格从 $5 涨到 $6。

$$
\\int_0^1 x_1 dx
= \\frac{1}{2}
$$

---
<script>alert('不会运行')</script> <img src=x onerror=alert(1)>
aVeryLongWordWithoutAnyBreakThatIsWiderThanTheWholeBubbleOfThePhoneAndGoesOnAndOnAndOn

[1]: https://example.com/notes`;

/** An answer with everything that one may hold. */
export function RichText() {
  const styles = useStyles();
  return (
    <ScrollView style={styles.page} contentContainerStyle={styles.content}>
      <View style={styles.answer}>
        <Markdown text={text} definitions={cutMarkdown(text).definitions} />
      </View>
    </ScrollView>
  );
}

/**
 * May stand below `RichText`, which calls it only when it renders, after the module has run.
 */
const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  content: { padding: spacing.md },
  answer: { padding: spacing.md, paddingHorizontal: 14, gap: spacing.sm, borderRadius: radius.bubble, backgroundColor: colors.bgPanel },
}));
