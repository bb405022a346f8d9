import { describe, expect, it } from 'vitest';
import { createSeededRandom } from '../../../../lib/random';
import { appMentions, insertAppMention } from './app-mentions';
import { chosenFriendRecipients, detectFriendMention, friendMentionKey, friendMentionMarkdown, friendMentions } from './friend-mentions';
import { deleteMentionAtBoundary, editMentionDisplay, projectMentionEditor } from './mention-editor';
import { namePartsOf, paragraphsOf } from './paragraphs';
import { detectAppMention, detectInlineMention } from './typed-mention';

const tea = '[泡茶计时](orvo-app://tea-timer)';
const lamp = '[灯笼](orvo-app://lantern-stock)';

it.each<[string, string | null]>([
  ['ask #', ''],
  ['ask #灯', '灯'],
  ['ask \\#a', null],
  ['ask \\\\#a', 'a'],
  ['#a b', null],
  ['#a@', null],
  ['`code #a', null],
  ['`code` #a', 'a'],
  ['```\n#a', null],
  ['~~~\nx\n~~~ #a', 'a'],
  ['[label #a', 'a'],
  ['[x](y #a', null],
  ['https://x/#a', null],
  ['WWW.x/#a', null],
])('in %j the app being typed is %j', (text, query) => {
  expect(detectAppMention(text, text.length)?.query ?? null).toBe(query);
});

it('takes no mail address for a friend, and only what stands before the cursor', () => {
  expect(detectInlineMention('ann@home', 8, '@')).toBeNull();
  expect(detectInlineMention('hi @ann', 5, '@')).toEqual({ start: 3, query: 'a' });
  expect(detectInlineMention('#a', 3, '#')).toBeNull();
});

it.each<[string, readonly string[]]>([
  [`a ${tea} b ${lamp}`, ['泡茶计时', '灯笼']],
  ['`' + tea + '`', []],
  ['` ' + tea, ['泡茶计时']],
  ['~~~\n' + tea, []],
  [`\\${tea} !${lamp}`, ['泡茶计时', '灯笼']],
  ['[a](ORVO-APP://tea)', []],
  ['[a](orvo-app://tea?x=1)', []],
  ['[a](orvo-app://tea/go?x=1)', ['a']],
  ['[](orvo-app://tea)', []],
  [`[[[ ${tea}`, ['泡茶计时']],
])('in %j the apps are %j', (text, names) => {
  expect(appMentions(text).map(({ name }) => name)).toEqual(names);
});

it('writes an app so that its name is read back', () => {
  const { text, cursor } = insertAppMention('ask #te!', 4, 7, 'tea', 'a [b]\\\nc');
  expect(text).toBe('ask [a \\[b\\]\\\\ c](orvo-app://tea) !');
  expect(text.slice(cursor)).toBe('!');
  expect(appMentions(text)).toMatchObject([{ id: 'tea', name: 'a [b]\\ c', start: 4, end: cursor - 1 }]);
  expect(() => insertAppMention('', 0, 0, '-tea', 'a')).toThrow('Invalid application id');
});

describe('friends', () => {
  const ann = { accountId: '12', label: 'Ann [A]' };
  const link = friendMentionMarkdown(ann);

  it('are written and read back', () => {
    expect(link).toBe('[@Ann \\[A\\]](orvo-friend://12)');
    const place = { ...ann, deviceId: 'pc', workspaceId: 'w' };
    expect(friendMentions(`${link} ${friendMentionMarkdown(place)}`)).toMatchObject([
      { id: 'friend:12', name: '@Ann [A]', target: ann },
      { id: 'friend:12/pc/w', target: place },
    ]);
  });

  it.each([
    ['`' + link, 0],
    ['`' + link + '\n', 1],
    [`!${link}`, 0],
    [`\\${link}`, 0],
    [`\\\\${link}`, 1],
    ['[@a](orvo-friend://12/)', 0],
    ['[@a](orvo-friend://12/a/b/c)', 0],
    ['[@a](orvo-friend://012)', 0],
    ['[@ ](orvo-friend://12)', 0],
    ['[@a\u200b](orvo-friend://12)', 0],
  ])('%j names %i of them', (text, count) => {
    expect(friendMentions(text)).toHaveLength(count);
  });

  it('have keys only with valid parts', () => {
    expect(friendMentionKey({ accountId: '9'.repeat(19), deviceId: 'a'.repeat(128) })).toHaveLength(148);
    for (const target of [{ accountId: '0' }, { accountId: '1', deviceId: '' }, { accountId: '1', workspaceId: 'w' }])
      expect(() => friendMentionKey(target)).toThrow('invalid_friend_target');
    expect(() => friendMentionMarkdown({ accountId: '0', label: 'a\nb' })).toThrow('invalid_friend_label');
  });

  it('lead on to their computers after a dot', () => {
    expect(detectFriendMention(`${link}.st`, link.length + 3)).toEqual({ start: 0, query: 'st', parent: ann });
    expect(detectFriendMention(`${link}. st`, link.length + 4)).toBeNull();
    expect(detectFriendMention('hi @b', 5)).toEqual({ start: 3, query: 'b' });
  });

  it('receive a text once, when they were chosen', () => {
    const bob = friendMentionMarkdown({ accountId: '7', label: 'Bob' });
    expect(chosenFriendRecipients(`${bob} ${link} ${link}`, [{ accountId: '12' }, { accountId: '3' }])).toEqual([ann]);
  });
});

describe('editing names in place of links', () => {
  const raw = `把 ${tea} 和 ${lamp} 看看`;
  const shown = '把 泡茶计时 和 灯笼 看看';

  it.each([
    ['behind a name', '把 泡茶计时！ 和 灯笼 看看', `把 ${tea}！ 和 ${lamp} 看看`],
    ['before a name', '把 （泡茶计时 和 灯笼 看看', `把 （${tea} 和 ${lamp} 看看`],
    ['within a name', '把 泡茶小计时 和 灯笼 看看', `把 泡茶小计时 和 ${lamp} 看看`],
    ['over two names', '把 泡茶xx笼 看看', '把 泡茶xx笼 看看'],
    ['all of it', '', ''],
  ])('keeps the links that were not touched: %s', (_, next, expected) => {
    expect(projectMentionEditor(raw).text).toBe(shown);
    expect(editMentionDisplay(raw, next)).toBe(expected);
  });

  it('puts a cursor within a link before or behind it', () => {
    const { toRaw, toDisplay } = projectMentionEditor(raw);
    expect([2, 4, 6].map((at) => toRaw(at))).toEqual([2, 2, 2 + tea.length]);
    expect(toRaw(4, 'end')).toBe(2 + tea.length);
    expect([toDisplay(5), toDisplay(5, 'end'), toDisplay(raw.length + 9)]).toEqual([2, 6, shown.length]);
  });

  it('deletes a link whole from either edge of its name', () => {
    const left = { source: `把  和 ${lamp} 看看`, cursor: 2 };
    expect(deleteMentionAtBoundary(raw, 6, 'backward')).toEqual(left);
    expect(deleteMentionAtBoundary(raw, 2, 'forward')).toEqual(left);
    expect(deleteMentionAtBoundary(raw, 4, 'backward')).toBeNull();
  });

  it('shows what was typed, whatever was typed where', () => {
    const random = createSeededRandom(7);
    const any = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
    let text = raw;
    for (let turn = 0; turn < 3000; turn++) {
      const { text: before, mentions, toRaw, toDisplay } = projectMentionEditor(text);
      const [from = 0, to = 0] = [random(), random()].map((at) => Math.floor(at * (before.length + 1))).sort((a, b) => a - b);
      const end = random() < 0.7 ? from : Math.min(to, from + 3);
      const next = before.slice(0, from) + any(['a', '泡茶', ' ', '\n', '😀', '']) + before.slice(end);
      for (const at of [from, end]) {
        const inside = mentions.find((one) => one.displayStart < at && at < one.displayEnd);
        expect(toDisplay(toRaw(at))).toBe(inside?.displayStart ?? at);
      }
      text = editMentionDisplay(text, next);
      const after = projectMentionEditor(text);
      expect(after.text).toBe(next);
      const kept = mentions.filter((one) => one.displayEnd <= from || one.displayStart >= end).length;
      expect(after.mentions.length).toBeGreaterThanOrEqual(kept - 1);
      if (after.mentions.length < 3) text = insertAppMention(text, 0, 0, 'tea', any(['泡茶', 'a', '[x]'])).text;
      if (next.length > 300) text = raw;
    }
  });
});

it('finds the name of an app in every line that it goes over, and no person to open', () => {
  const raw = `把 ${tea} 改轻，[@林](orvo-friend://7) 看`;
  const [paragraph = []] = paragraphsOf(projectMentionEditor(raw), new Set(['tea-timer']));
  const app = { id: 'tea-timer', href: 'orvo-app://tea-timer' };
  expect(namePartsOf(paragraph, ['把 泡茶', '计时 改轻，', '@林 看'])).toEqual([
    { app, name: '泡茶计时', line: 0, before: '把 ', through: '把 泡茶' },
    { app, name: '泡茶计时', line: 1, before: '', through: '计时' },
  ]);
});
