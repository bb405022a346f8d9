import { utf8ByteLength } from '../../../lib/utf8';
import type { RtcDataChannel } from './create-peer-connections';

export interface CountingChannel extends RtcDataChannel {
  bufferedAmountLowThreshold: number;
}

/**
 * The phone's channel counts backwards: sending does not raise its `bufferedAmount`, which holds the bytes that have just left.
 * Here it is what still waits.
 */
export function countQueue(channel: CountingChannel): RtcDataChannel {
  let waiting = 0;
  // Only a change below the threshold is told, so that every change has to be below it.
  channel.bufferedAmountLowThreshold = Number.MAX_SAFE_INTEGER;
  channel.addEventListener('bufferedamountlow', () => {
    waiting = Math.max(0, waiting - channel.bufferedAmount);
  });
  return {
    get readyState() {
      return channel.readyState;
    },
    get bufferedAmount() {
      return waiting;
    },
    send(text) {
      channel.send(text);
      waiting += utf8ByteLength(text);
    },
    close() {
      channel.close();
    },
    addEventListener(name, run) {
      channel.addEventListener(name, run);
    },
    removeEventListener(name, run) {
      channel.removeEventListener(name, run);
    },
  };
}
