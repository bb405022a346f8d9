// What a failure of a mini app means for its user, by what its program calls it.
const words: readonly (readonly [RegExp, string])[] = [
  [/direct_only_unavailable|rtc_closed|rtc_request_timeout/, '现在连不上家里的电脑：和电脑连同一个 WiFi，或保持蜂窝网络直连。'],
  [/network|fetch failed|econn|timeout/, '网络不太稳定，没连上电脑。稍后再试，或换个网络环境。'],
  [/command_failed|rpc_error/, '电脑上的应用这次没执行成功，稍后再试。'],
  [/too_large|413/, '这个东西太大了，传不过去。'],
];

export const wordsFor = (message: string): string =>
  words.find(([names]) => names.test(message.toLowerCase()))?.[1] ?? '出了点小问题。稍后再试。';
