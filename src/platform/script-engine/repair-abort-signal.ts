// An abort says why. The phone's script engine forgets the reason, and with it the difference between a time-out and a user who left.
import { abortError } from '../../../lib/coded-error';

interface AbortClasses {
  readonly AbortController: { readonly prototype: { readonly signal: object; abort(reason?: unknown): void } };
  readonly AbortSignal: { readonly prototype: object };
}

/** Adds `reason` and `throwIfAborted` where they are missing; what is built on `abort(reason)` then keeps the reason too. */
export function repairAbortSignal({ AbortController, AbortSignal }: AbortClasses): void {
  if ('reason' in AbortSignal.prototype) return;
  const reasons = new WeakMap<object, unknown>();
  const { prototype } = AbortController;
  const abort = prototype.abort;

  prototype.abort = function (this: { readonly signal: object }, reason: unknown = abortError('request_aborted')) {
    // Known before the listeners run; a second abort changes nothing.
    if (!reasons.has(this.signal)) reasons.set(this.signal, reason);
    abort.call(this);
  };
  Object.defineProperties(AbortSignal.prototype, {
    reason: {
      configurable: true,
      get(this: object) {
        return reasons.get(this);
      },
    },
    throwIfAborted: {
      configurable: true,
      value(this: object) {
        if (reasons.has(this)) throw reasons.get(this);
      },
    },
  });
}
