import { CodedError } from '../../../../../../lib/coded-error';

/**
 * - `aux_missing`: the reply leaves out facts that the phone does not hold
 * - `owner`, `version`, `body_missing`: the reply builds on another copy than the phone's, or on none
 * - `page_gap`: a page does not follow the ones before it
 * - `body_invalid`: the copy would contradict itself
 * - `geometry`: the window is not the one that was asked for
 * - `epoch`, `regressed`: the messages were numbered anew, or are older than the phone's
 */
type CacheMissReason =
  | 'aux_missing'
  | 'owner'
  | 'version'
  | 'body_missing'
  | 'page_gap'
  | 'body_invalid'
  | 'geometry'
  | 'epoch'
  | 'regressed';

/** The copy on the phone cannot take a reply in: it must be read again from nothing. */
export class MobileSyncCacheMiss extends CodedError {
  readonly reason: CacheMissReason;

  constructor(reason: CacheMissReason) {
    super('mobile_sync_cache_miss');
    this.message = `mobile_sync_cache_miss:${reason}`;
    this.name = 'MobileSyncCacheMiss';
    this.reason = reason;
  }
}

export function miss(reason: CacheMissReason): never {
  throw new MobileSyncCacheMiss(reason);
}
