// What the phone's script engine offers beyond react-native's own types: parts of Expo, and the repairs made at start
// (src/platform/script-engine).
interface AbortSignal {
  readonly reason: unknown;
  throwIfAborted(): void;
}
interface AbortController {
  abort(reason?: unknown): void;
}
declare const performance: { now(): number };
