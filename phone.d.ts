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
declare class TextEncoder {
  encode(text?: string): Uint8Array<ArrayBuffer>;
}
declare class TextDecoder {
  constructor(encoding?: string, options?: { fatal?: boolean; ignoreBOM?: boolean });
  decode(bytes?: Uint8Array, options?: { stream?: boolean }): string;
}
