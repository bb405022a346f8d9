// A user who speaks instead of typing, into a microphone that hears sentences with pauses between them.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { askSandbox, button, newWorld, signIn } from './app';
import { browserPath } from './browser-path';

/**
 * Samples per second, used both to shape the tone and to fill the header; the two must agree, or
 * the tone would play at another speed and pitch.
 */
const RATE = 16_000;

/** A tone of 1.2 seconds and a pause of the same length, over and over. */
function speech(): Buffer {
  // 16,000 × 2.4 gives 38,400 samples. The first 19,200 are a 220 Hz sine that peaks at 12,000,
  // well inside the 16-bit limit of 32,767; the rest are zeros, the pause.
  const samples = Int16Array.from({ length: RATE * 2.4 }, (_, at) =>
    at < RATE * 1.2 ? 12_000 * Math.sin((2 * Math.PI * 220 * at) / RATE) : 0,
  );
  const head = Buffer.alloc(44);
  // The four dots only hold the place of the size, which the next line writes over them, so the
  // text has to go in first.
  head.write('RIFF....WAVEfmt ');
  // A RIFF size counts what follows its own first 8 bytes: 36 of header and 76,800 of samples,
  // 76,836 here.
  head.writeUInt32LE(36 + samples.byteLength, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(RATE, 24);
  // Bytes per second: one channel of 2-byte samples, so 32,000.
  head.writeUInt32LE(RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.byteLength, 40);
  // Takes the memory under the samples, 2 bytes each. Buffer.from(samples) would cut every sample
  // down to one byte.
  return Buffer.concat([head, Buffer.from(samples.buffer)]);
}

/** The app in a browser with that microphone. */
async function openWithVoice(): Promise<Page> {
  const { addressOf } = await newWorld();
  const folder = mkdtempSync(join(tmpdir(), 'speech-'));
  writeFileSync(join(folder, 'speech.wav'), speech());
  // The flags let Chromium grant the microphone without a prompt and play the WAV file, over and
  // over, as what it hears.
  const browser = await chromium.launch({
    executablePath: await browserPath(),
    args: [
      '--disable-gpu',
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${join(folder, 'speech.wav')}`,
    ],
  });
  // Registered before the page opens, so a failure there still cleans up. The browser closes
  // first, because it reads from the folder.
  onTestFinished(async () => {
    await browser.close();
    rmSync(folder, { recursive: true });
  });
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, locale: 'zh-CN', hasTouch: true });
  await page.goto(addressOf('orvo'));
  return page;
}

/** How many pieces of speech the computer has written down. */
const written = async () => ((await (await askSandbox('GET', 'requests?path=/agent/asr')).json()) as readonly unknown[]).length;

it('writes down each sentence while the next is spoken, wherever the finger goes', async () => {
  const page = await openWithVoice();
  await signIn(page, '13800138001');
  await button(page, /晓禾的工作电脑/).click();
  await button(page, '切换语音输入').click();
  // Thrown before the finger goes down, so that the first piece of speech already meets it.
  await askSandbox('POST', 'switches/refuse-speech');
  const box = await button(page, '按住说话').boundingBox();
  const [x, y] = [(box?.x ?? 0) + 60, (box?.y ?? 0) + 20];
  // The devtools protocol can hold a finger down and move it, where Playwright's own touchscreen
  // only taps.
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x, y });
  // Ten moves, from 0 to 180 pixels to the right and upwards, without lifting the finger.
  for (let far = 0; far < 200; far += 20) await touch('touchMove', { x: x + far, y: y - far });
  // The first is refused, and stops no other.
  await page.getByText('语音转写失败').first().waitFor();
  await expect.poll(written).toBeGreaterThan(0);
  // Neither the moves nor the refused piece may have ended the recording: the finger is still down
  // here.
  expect(await page.getByText('松开 结束').isVisible()).toBe(true);
  await touch('touchEnd');
  await button(page, '切换键盘输入').click();
  // Any of three beginnings will do, so the test does not hang on which sentence comes first in
  // the box.
  await expect.poll(() => page.getByRole('textbox', { name: '消息输入框' }).inputValue()).toMatch(/^(帮我看看|有的话|最后把)/);
});
