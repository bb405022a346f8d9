// Under which heading the bytes of an event are counted, by the phone that gets it and by the computer that sends it.

const rules: readonly (readonly [pattern: RegExp, category: string])[] = [
  [/^message\.delta$/, 'sse.delta'],
  [/^message\./, 'sse.message'],
  [/^tool\./, 'sse.tool'],
  [/^subagent/, 'sse.subagent'],
  [/^session\./, 'sse.session'],
  [/^(server\.heartbeat|ping)$/, 'sse.heartbeat'],
  [/^(todo|queue|compaction)\./, 'sse.misc'],
];

/** Of an event's type; the first rule that fits is taken. */
export const classifySse = (type: string): string => rules.find(([pattern]) => pattern.test(type))?.[1] ?? 'sse.other';
