// Small pictures that the assistant looks at: each is drawn from its name, and always the same.
import { crc32, deflateSync } from 'node:zlib';
import { sha256Hex } from '../../lib/sha256';

const WIDTH = 240;
const HEIGHT = 160;

function chunk(type: string, data: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const [length, crc] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  crc.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, crc]);
}

/** A few columns before an evening sky. */
function draw(name: string): Uint8Array {
  const seed = sha256Hex(new TextEncoder().encode(name));
  const part = (at: number) => parseInt(seed.slice(at * 2, at * 2 + 2), 16);
  const rows = Buffer.alloc((WIDTH * 3 + 1) * HEIGHT);
  for (let y = 0; y < HEIGHT; y++) {
    const light = y / HEIGHT;
    for (let x = 0; x < WIDTH; x++) {
      const column = Math.floor(x / 24);
      const isColumn = x % 24 > 4 && HEIGHT - y < 24 + part(column) / 2.4;
      const colour = isColumn ? [part(11), 90 + part(12) / 3, 120] : [40 + 150 * light, 50 + 60 * light, 90 + part(13) / 4];
      rows.set(colour.map(Math.round), y * (WIDTH * 3 + 1) + 1 + x * 3);
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(WIDTH, 0);
  header.writeUInt32BE(HEIGHT, 4);
  header.set([8, 2, 0, 0, 0], 8);
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', new Uint8Array())]);
}

/** The picture's bytes, and the record by which the engine names it in a session. */
export function pictureOf(name: string) {
  const bytes = draw(name);
  const sha256 = sha256Hex(bytes);
  const mime = 'image/png';
  return {
    bytes,
    mime,
    record: { mime, path: `/pictures/${sha256}.png`, name, size: bytes.length, sha256, assetId: sha256, url: `/agent/asset/${sha256}` },
  };
}
