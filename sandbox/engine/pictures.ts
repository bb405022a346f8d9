// Small pictures that the assistant looks at: each is drawn from its name, and always the same.
import { crc32, deflateSync } from 'node:zlib';
import type { KeptFile } from '../cloud/parcels';
import { digestOf } from '../digest';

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
  const seed = digestOf(name);
  const part = (at: number) => parseInt(seed.slice(at * 2, at * 2 + 2), 16);
  const rows = Buffer.alloc((WIDTH * 3 + 1) * HEIGHT);
  const heights = Array.from({ length: WIDTH }, (_, x) => (x % 24 > 4 ? 24 + part(Math.floor(x / 24)) / 2.4 : 0));
  const [red, green, evening] = [part(11), 90 + part(12) / 3, 90 + part(13) / 4];
  let at = 0;
  for (let y = 0; y < HEIGHT; y++) {
    const light = y / HEIGHT;
    at++;
    for (const height of heights) {
      const isColumn = HEIGHT - y < height;
      rows[at++] = isColumn ? red : 40 + 150 * light;
      rows[at++] = isColumn ? green : 50 + 60 * light;
      rows[at++] = isColumn ? 120 : evening;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(WIDTH, 0);
  header.writeUInt32BE(HEIGHT, 4);
  header.set([8, 2, 0, 0, 0], 8);
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND', new Uint8Array())]);
}

/** How a session names an image that the computer has. */
export const imageRecord = ({ bytes, mime, name = `图片.${mime.replace(/^.*\/|\+.*$/g, '')}` }: KeptFile, id: string) => ({
  mime,
  path: `/pictures/${id}/${name}`,
  name,
  size: bytes.length,
  sha256: id,
  assetId: id,
  url: `/agent/asset/${id}`,
});

const drawn = new Map<string, ReturnType<typeof makePicture>>();

function makePicture(name: string) {
  const file = { bytes: draw(name), mime: 'image/png', name };
  return { file, record: imageRecord(file, digestOf(file.bytes)) };
}

/** The picture, and the record by which the engine names it in a session. */
export function pictureOf(name: string) {
  const picture = drawn.get(name) ?? makePicture(name);
  drawn.set(name, picture);
  return picture;
}
