import { expect, it } from 'vitest';
import { matchesAskPattern } from './ask-pattern';

it.each<[string, readonly string[], readonly string[]]>([
  ['a|ab|', ['a', 'ab', ''], ['b', 'aab']],
  ['(a|ab)(c|bcd)d*', ['ac', 'abcd', 'abcdd', 'abc'], ['ad', 'abcb']],
  [String.raw`\d{3}-\d{2,}x{0,1}`, ['123-45', '123-456x'], ['12-45', '123-4', '123-45xx']],
  [String.raw`(?=.*\d)(?!.*\s)[\w\]\-]{4,8}?`, ['ab]-1', '1234'], ['abcd', '1 23', '123456789', '123']],
  [String.raw`^(?<name>\p{L}+)\b.\u{1F600}\ud83d\ude00?$`, ['ée 😀', 'ne-😀😀'], ['e 😀 ', 'é 😀', '1 😀']],
  ['(a?){3}(b*)*', ['', 'aaa', 'abb'], ['aaaa', 'ba']],
  [String.raw`(.)\1`, ['aa'], ['ab']],
  [String.raw`\w*(?<=ab|c)-(?<!x-)\d+(?<=\d{2})`, ['ab-12', 'c-123'], ['b-12', 'ab-1', 'x-12']],
  ['a)|(b', ['anything'], []],
  // An engine that tries one way after another would not come to an end.
  [String.raw`([A-Za-z]+\s?)+`, ['so many words '.repeat(20)], [`${'so many words '.repeat(20)}!`]],
  [String.raw`(\w+\s?)+(?<!x)`, ['so many words '.repeat(20)], [`${'so many words '.repeat(20)}x`]],
  [String.raw`((\w+\s?)+)\1`, [`${'so many words '.repeat(20)}!`], []],
])('%s', (pattern, taken, refused) => {
  expect(taken.filter((text) => !matchesAskPattern(text, pattern))).toEqual([]);
  expect(refused.filter((text) => matchesAskPattern(text, pattern))).toEqual([]);
});

it.each([
  String.raw`(.*).*.*.*.*.*.*.*.*\1!`,
  String.raw`(?=(?:.*(?=(?:.*(?=(?:.*(?=(?:.*(?=.*!))))))))).*`,
  '(((((a{0}){99}){99}){99}){99}){99}!',
  String.raw`(?i:a*a*a*a*a*a*a*)!`,
])('leaves %s to the computer when it cannot be followed in time', (pattern) => {
  expect(matchesAskPattern('a'.repeat(1000), pattern)).toBe(true);
});
