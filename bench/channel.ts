// A slowed browser and this process with a data channel between them: the app's calls beside bare frames.
import { chromium } from 'playwright-core';
import { createChannelServer } from '../sandbox/channel/serve-channel';
import { listen } from '../sandbox/serve/listen';
import { realClock } from '../sandbox/serve/real-clock';
import { createRealPeers } from '../sandbox/serve/real-peers';
import type { Peer } from '../sandbox/wire/peer';
import { DC_CHUNK_V1 } from '../shared/mobile-net-core/dc-chunk-format';
import type { DataChannel } from '../src/platform/peer-connection/port';
import { browserPath } from '../tests/browser/browser-path';
import type { ChannelFigures } from '../tests/browser/pages/channel-page';
import { serveModules } from '../tests/browser/serve-modules';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { slowDown } from './browser';

const body = 'const a = 1; '.repeat(80_000).slice(0, 1_000_000);
/** The computer encodes a large reply twice, as a body and again as pieces of a frame. So much of it reaches the phone. */
const asReply = body.repeat(2).slice(0, (body.length * 16) / 9);

/** Repeats what begins with "?", sends so many bodies for "!8", and says "." when a whole body has come. */
function answerBare(channel: DataChannel): void {
  const give = async (count: number) => {
    for (let sent = 0; sent < count; sent++) {
      for (let at = 0; at < asReply.length; at += 16_000) {
        while (channel.bufferedAmount > 1_000_000) await new Promise((resolve) => setTimeout(resolve, 1));
        channel.send(asReply.slice(at, at + 16_000));
      }
      channel.send('.');
    }
  };
  channel.listen({
    message(text) {
      if (text === '.' || text.startsWith('?')) channel.send(text);
      else if (text.startsWith('!')) void give(Number(text.slice(1)));
    },
  });
}

const engine: Peer = ({ url: { pathname }, body: heard }) =>
  Promise.resolve({ status: 200, body: pathname === '/agent/give' ? body : pathname === '/agent/echo' ? heard : '' });

export const benchmark: Benchmark = {
  about: 'Calls of 1 MB and of 300 bytes over a data channel from a slowed browser, beside bare frames',
  heavy: true,
  async run({ size, report }) {
    const executablePath = await browserPath();
    const [modules, machine, browser] = await Promise.all([serveModules(), listen(), chromium.launch({ executablePath })]);
    const peers = createRealPeers();
    machine.answerWith(async ({ body: offer }) => {
      const calls = createChannelServer({ peer: engine, clock: realClock, caps: DC_CHUNK_V1, commit: () => true });
      const { sdp } = await peers.answer(new TextDecoder().decode(offer), (channel, label) => {
        if (label === 'bare') answerBare(channel);
        else calls.serve(channel);
      });
      return { status: 200, body: sdp };
    });
    try {
      const page = await browser.newPage();
      await slowDown(page);
      await page.goto(`${modules.url}/tests/browser/pages/channel-page.html`);
      const measure = (name: 'measureBare' | 'measureOurs') =>
        page.evaluate<ChannelFigures>(`${name}(${JSON.stringify(machine.origin)}, ${size(8, 1)})`);
      const ours: ChannelFigures[] = [];
      const bare: ChannelFigures[] = [];
      for (let round = 0; round < size(7, 1); round++) {
        bare.push(await measure('measureBare'));
        ours.push(await measure('measureOurs'));
      }
      const of = (rounds: readonly ChannelFigures[], name: keyof ChannelFigures) => middle(rounds.map((figures) => figures[name]));
      const compare = (name: keyof ChannelFigures) => ({ ours: of(ours, name), peer: of(bare, name) });
      report({ figure: 'from the phone, MB a second', ...compare('up'), goal: 0.7, atLeast: true });
      report({ figure: 'to the phone, MB a second', ...compare('down'), goal: 0.8, atLeast: true });
      report({ figure: 'round trip of 300 bytes, ms', ...compare('roundTrip'), goal: 1.15 });
    } finally {
      await browser.close();
      peers.close();
      await machine.close();
      await modules.stop();
    }
  },
};
