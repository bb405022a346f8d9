import { expect, it } from 'vitest';
import { textAsRead } from './text-as-read';

it('has the words of a text where they are read, and none of its marks', () => {
  const answer = `## 改好了

**暮云**和 _关键词_ 在 [说明][1] 里，见 \`docs/a*b.md\`。
下一行

1. 先看
   - [x] 清单
   - [ ] 其余
2. 再改

> 引用 ~~旧~~

| 名 | 数 |
|---|--:|
| 灯 | **3** |

---

\`\`\`sql
SELECT *
  FROM t;
\`\`\`

![茶园](tea.png)

[1]: https://example.com`;
  expect(textAsRead(answer)).toBe(`改好了

暮云和 关键词 在 说明 里，见 docs/a*b.md。
下一行

1. 先看
   ☑ 清单
   ☐ 其余
2. 再改

引用 旧

名\t数
灯\t3

SELECT *
  FROM t;

茶园`);
});
