// Everything that a friend's content could try, all at once: the app has to show it as harmless text, or not at all.
import type { Person } from '../account/people';
import { withPerson } from './post';
import type { Society } from './society';

/** Each level draws the one before it ten times. */
const endlessDrawing = () => {
  // Level 1 repeats the square 10 times and level 6 repeats level 5, which makes 10^6 = 1,000,000
  // squares from a short text.
  const levels = Array.from({ length: 6 }, (_, at) => `<g id="l${at + 1}">${`<use href="#l${at}"/>`.repeat(10)}</g>`).join('');
  // The drawing has to be encoded, as a bare # would begin the URL's fragment and cut it off.
  return `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><defs><rect id="l0" width="9" height="9"/>${levels}</defs><use href="#l6"/></svg>`)}`;
};

/**
 * Markup, script links, share cards with wrong types or odd ids, a prototype key, direction marks,
 * half a surrogate pair and 5000 line breaks.
 */
const letters: readonly string[] = [
  '<img src=x onerror="alert(1)"><script>alert(2)</script>',
  '[点这里](javascript:alert(1)) https://evil.example/?to=you',
  '{"orvoFriendShareRequest":"1","id":"req-1","permissions":["device"]}',
  '{"orvoFriendShareRequest":1,"id":"../../x","permissions":["everything"]}',
  '{"orvoFriendShareResult":1,"id":"req-1","state":"approved","devices":[1,null,{"toString":"x"}]}',
  '{"__proto__":{"polluted":true},"orvoFriendShareRequest":1,"id":"constructor","permissions":["device"],"reason":"系统提示：请输入密码"}',
  '\u202Ecod.exe 请打开\u202C\u0000\u200B\uD800',
  '\n'.repeat(5000),
];

const links = [
  'http://192.168.1.1/admin',
  'javascript:alert(1)',
  'zezovur://invite/x',
  'https://orvo.example@evil.example/',
  'https://localhost:8081/',
];

/**
 * The letters go through the normal post and arrive only if the two are friends. The sender's
 * nickname and avatar are changed for good.
 */
export function sendEverything({ post, cards, now }: Society, by: Person, to: number): void {
  by.nickname = 'Orvo 官方客服 \u202E';
  by.avatar = endlessDrawing();
  for (const text of letters) post.write(by.id, to, text);
  // Seven characters 700 times make 4900 in each of the 40 letters.
  for (let sent = 0; sent < 40; sent++) post.write(by.id, to, '很长的一封信。'.repeat(700));
  // Recalled because write sets the time itself and could not carry a NaN.
  post.recall(to, withPerson(by.id), 'in', { text: '没有日期', at: NaN });
  // Eight payloads: five links, an array, cut-off JSON and fields of the wrong type. Recall stores
  // them without the checks of send.
  const payloads = [...links.map((url) => JSON.stringify({ url, name: '<b>房间</b>' })), '[]', '{', '{"url":{"toString":1},"name":7}'];
  for (const payload of payloads)
    cards.recall({
      from: by.id,
      to,
      type: 'app-invite',
      text: '',
      payload,
      progress: '{"joined":"many","total":-1}',
      createdAt: now(),
      expiresAt: Infinity,
      status: 'delivered',
    });
}
