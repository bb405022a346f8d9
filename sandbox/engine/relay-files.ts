// Files of medium size over a relay, both ways: counted against the day's allowance, in pieces, each confirmed.
import { makeUuid, type Random } from '../../lib/random';
import type { RelayAllowance } from '../account/relay-allowance';
import type { KeptFile } from '../cloud/parcels';
import { digestOf } from '../digest';
import { json, Refusal } from '../wire/reply';
import type { Handler } from '../wire/routes';

interface RelayFilesOptions {
  readonly random: Random;
  readonly relay: Pick<RelayAllowance, 'reserve' | 'release'>;
  /** Says something unasked on every open channel. */
  readonly say: (frame: Readonly<Record<string, unknown>>) => void;
  readonly stage: (file: KeptFile) => string;
}

/**
 * Bytes in one downloaded piece, before base64 makes it a third longer. A file of 150,000 bytes
 * goes out from offsets 0, 65,536 and 131,072, the last piece holding 18,928.
 */
const PIECE = 65_536;

export function createRelayFiles({ random, relay, say, stage }: RelayFilesOptions) {
  // Uploads by the reservation id that the caller sends with init; downloads, in the next map, by
  // the id that push makes.
  const coming = new Map<string, KeptFile & { received: number }>();
  const going = new Map<string, KeptFile>();
  // Returning never lets a lookup end in ?? refuse(...) and still have the type of a found file.
  const refuse = (status: number, error: string): never => {
    throw new Refusal(json({ error }, status));
  };

  const routes: Readonly<Record<string, Handler>> = {
    'POST /agent/mobile/relay-attachment': ({ input, text }) => {
      const id = text('reservationId');
      if (text('operation') === 'init') {
        // The whole size is allocated at once, so each piece can be put at its own offset. A
        // second init under the same id starts again with zeros.
        coming.set(id, { bytes: new Uint8Array(Number(input['size'])), name: text('name'), mime: text('mime'), received: 0 });
        return json({ received: 0 });
      }
      const file = coming.get(id) ?? refuse(404, 'unknown_reservation');
      if (text('operation') === 'chunk') {
        const piece = Buffer.from(text('data'), 'base64');
        file.bytes.set(piece, Number(input['offset']));
        // The end of the latest piece, not a sum, so a piece sent twice is not counted twice:
        // 1,000 bytes at offset 65,536 give 66,536.
        file.received = Number(input['offset']) + piece.length;
        return json({ received: file.received });
      }
      return json({ stagingRef: stage(file), actualBytes: file.bytes.length });
    },
    'POST /agent/mobile/relay-attachment/download': ({ input, text }) => {
      const id = text('reservationId');
      const { bytes } = going.get(id) ?? refuse(404, 'unknown_reservation');
      if (text('operation') === 'abort') {
        relay.release(id);
        // From here on, the id is answered with 404.
        going.delete(id);
        return json({ released: true });
      }
      if (text('operation') === 'receipt') return json({ actualBytes: bytes.length });
      const offset = Number(input['offset']);
      return json({ offset, data: Buffer.from(bytes.subarray(offset, offset + PIECE)).toString('base64') });
    },
  };
  return {
    routes,
    /** Offers a file to the phone. Undefined when the allowance is used up. */
    push(file: KeptFile): string | undefined {
      const reservationId = makeUuid(random);
      const { bytes, name = '附件', mime } = file;
      // Reserved before anything is kept or said, so a refused file leaves no entry and the phone
      // hears nothing of it.
      if (!relay.reserve(reservationId, bytes.length)) return undefined;
      going.set(reservationId, file);
      const offer = { reservationId, name, mime, size: bytes.length, sha256: digestOf(bytes) };
      say({ type: 'relay_attachment_offer', body_base64: Buffer.from(JSON.stringify(offer)).toString('base64') });
      return reservationId;
    },
  };
}
