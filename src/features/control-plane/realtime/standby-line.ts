// A second line of events, on a channel that is not in use yet. What it tells is kept until it takes the place of the present line,
// which goes on until then. So no event is missed, and the ledger knows those that come twice.
import { codedError } from '../../../../lib/coded-error';
import { SseFramer } from './model/sse-framer';
import { judgeStandbyFrame, type StandbyFault } from './model/standby-frames';
import type { LineFault, LineHandlers } from './open-realtime-stream';

interface StandbyLine {
  /** Hands over everything that was kept and goes on from there, also when the line has ended meanwhile. The result closes it. */
  take(handlers: LineHandlers): () => void;
  close(): void;
}

const MAX_KEPT_BYTES = 64 * 1024 * 1024;

/** Settles when the line has proven that it comes from the run of the computer's program that is followed: its `boot`. */
export function openStandbyLine(open: (handlers: LineHandlers) => () => void, boot: string, signal: AbortSignal): Promise<StandbyLine> {
  return new Promise((resolve, reject) => {
    const framer = new SseFramer(MAX_KEPT_BYTES);
    let kept: (string | Uint8Array)[] = [];
    let keptBytes = 0;
    let fault: LineFault | undefined;
    let taker: LineHandlers | undefined;

    const end = (next: LineFault) => {
      if (fault !== undefined) return;
      fault = next;
      kept = [];
      taker?.ended(next);
      reject(codedError(next.message));
    };
    const fail = (message: StandbyFault | 'standby_capacity' | 'standby_closed') => {
      end({ message });
      closeLine();
    };
    const judge = (piece: string | Uint8Array) => {
      keptBytes += piece.length;
      if (keptBytes > MAX_KEPT_BYTES) {
        fail('standby_capacity');
        return;
      }
      try {
        for (const frame of framer.feed(piece)) {
          const verdict = judgeStandbyFrame(frame, boot);
          if (verdict === 'proof') resolve(standby);
          else if (verdict !== 'pass') fail(verdict);
        }
      } catch {
        fail('standby_invalid_frame');
      }
    };
    const standby: StandbyLine = {
      take(handlers) {
        signal.removeEventListener('abort', leave);
        taker = handlers;
        if (fault !== undefined) handlers.ended(fault);
        for (const piece of kept.splice(0)) handlers.piece(piece);
        return standby.close;
      },
      close() {
        taker = undefined;
        fail('standby_closed');
      },
    };
    const leave = () => {
      standby.close();
    };
    const closeLine = open({
      piece(piece) {
        if (fault !== undefined) return;
        if (taker !== undefined) {
          taker.piece(piece);
          return;
        }
        kept.push(piece);
        judge(piece);
      },
      ended: end,
    });
    signal.addEventListener('abort', leave);
    if (signal.aborted) leave();
  });
}
