// One attempt to recover the connection at a time. A new one ends the one before it; whoever asks for the same joins it.
import { abortError } from '../../../../lib/coded-error';

export interface RecoveryAttempt {
  /** Grows with every attempt. */
  readonly id: number;
  readonly signal: AbortSignal;
  /** Ask it after every wait: a later attempt makes this one stale before its signal aborts. */
  readonly isCurrent: () => boolean;
}

interface Flight<Result> {
  readonly key: string;
  readonly result: Promise<Result>;
}

export class RecoveryCoordinator<Result> {
  #epoch = 0;
  #controller: AbortController | undefined;
  #flight: Flight<Result> | undefined;

  /** With `force` a running attempt of the same key is replaced, too. */
  run(key: string, work: (attempt: RecoveryAttempt) => Result | Promise<Result>, force = false): Promise<Result> {
    if (!force && this.#flight?.key === key) return this.#flight.result;
    const release = this.detach();
    const controller = new AbortController();
    const { signal } = controller;
    const id = this.#epoch;
    const attempt = { id, signal, isCurrent: () => id === this.#epoch && !signal.aborted };
    const result = Promise.resolve(attempt)
      .then(work)
      .finally(() => {
        if (this.#flight === flight) this.#flight = undefined;
      });
    const flight = { key, result };
    this.#controller = controller;
    this.#flight = flight;
    release();
    return result;
  }

  /** The running attempt counts no longer; the result aborts it. */
  detach(): () => void {
    this.#epoch++;
    const controller = this.#controller;
    this.#controller = undefined;
    this.#flight = undefined;
    return () => {
      controller?.abort(abortError('request_aborted'));
    };
  }

  cancel(): void {
    this.detach()();
  }
}
