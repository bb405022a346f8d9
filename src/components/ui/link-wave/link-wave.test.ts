import { expect, it } from 'vitest';
import { linkWavePeak, mixInk, readInk } from './ink';
import { linkWaveUnits } from './wave-units';

const ink = (red: number, green: number, blue: number, alpha = 1) => ({ red, green, blue, alpha });

it('reads colours however they are written, and no others', () => {
  expect(['#abc', '#00000080', 'rgb(20%, 0%, 20%)', 'rgba(1,2,3,50%)'].map((text) => readInk(text))).toEqual([
    ink(170, 187, 204),
    ink(0, 0, 0, 128 / 255),
    ink(51, 0, 51),
    ink(1, 2, 3, 0.5),
  ]);
  for (const other of ['#12345', '#1234567', 'red', 7, 'rgb(1,2)']) expect(readInk(other)).toEqual(ink(168, 85, 247));
  expect([mixInk(ink(0, 0, 0), ink(255, 255, 255), 0.5), mixInk(ink(0, 0, 0), ink(255, 255, 255), 2)]).toEqual([
    'rgba(128,128,128,1)',
    'rgba(255,255,255,1)',
  ]);
});

it('always brightens to something else', () => {
  const [dark, light] = [ink(20, 20, 20), ink(240, 240, 240)];
  expect(linkWavePeak(dark, dark, dark).red).toBeGreaterThan(200);
  expect(linkWavePeak(light, light, light).red).toBeLessThan(60);
});

it('paints as one what people see as one character', () => {
  const texts: readonly (readonly [string, number])[] = [
    ['e\u0301', 1],
    ['👨‍👩‍👧', 1],
    ['🇨🇳🇩🇪', 2],
    ['سلام', 1],
    ['灯笼', 2],
    ['a b', 3],
    ['👍🏽', 1],
  ];
  for (const [text, count] of texts) {
    const units = linkWaveUnits(text);
    expect([units.join(''), units.length]).toEqual([text, count]);
  }
});
