// tsx scripts/make-tones.ts: writes the notification tones into assets/tones, so that they can be tuned by number and by ear.
import { writeFileSync } from 'node:fs';

const RATE = 16_000;
const LOUDNESS = 0.6;

/** An overtone: how high above the note, how loud, and after how many seconds it has faded to a third. */
type Partial = readonly [ratio: number, level: number, fade: number];

interface Note {
  readonly at: number;
  readonly hertz: number;
  /** What the pitch rises to while the note fades. Default: it stays. */
  readonly to?: number;
  readonly partials: readonly Partial[];
}

const chime: readonly Partial[] = [
  [1, 1, 0.22],
  [2, 0.35, 0.12],
  [3.01, 0.15, 0.06],
];
const wood: readonly Partial[] = [
  [1, 1, 0.11],
  [3.93, 0.4, 0.03],
  [9.2, 0.1, 0.01],
];
const metal: readonly Partial[] = [
  [0.5, 0.4, 0.3],
  [1, 1, 0.26],
  [1.19, 0.5, 0.18],
  [1.5, 0.3, 0.14],
  [2, 0.5, 0.12],
  [2.74, 0.25, 0.07],
];
const drop: readonly Partial[] = [[1, 1, 0.05]];
const plain: readonly Partial[] = [[1, 1, 0.14]];

const tones: Readonly<Record<string, { readonly seconds: number; readonly notes: readonly Note[] }>> = {
  'ding-dong': {
    seconds: 1.1,
    notes: [
      { at: 0, hertz: 659.3, partials: chime },
      { at: 0.28, hertz: 523.3, partials: chime },
    ],
  },
  marimba: {
    seconds: 0.75,
    notes: [
      { at: 0, hertz: 523.3, partials: wood },
      { at: 0.12, hertz: 659.3, partials: wood },
      { at: 0.24, hertz: 784, partials: wood },
    ],
  },
  droplet: {
    seconds: 0.4,
    notes: [
      { at: 0, hertz: 620, to: 1500, partials: drop },
      { at: 0.13, hertz: 780, to: 1900, partials: drop },
    ],
  },
  bell: { seconds: 1.1, notes: [{ at: 0, hertz: 880, partials: metal }] },
  'turn-done': {
    seconds: 0.7,
    notes: [
      { at: 0, hertz: 880, partials: plain },
      { at: 0.13, hertz: 1174.7, partials: plain },
    ],
  },
};

function sing({ at, hertz, to = hertz, partials }: Note, samples: Float64Array) {
  const first = Math.round(at * RATE);
  let phase = 0;
  for (let place = first; place < samples.length; place++) {
    const time = (place - first) / RATE;
    const attack = Math.min(1, time / 0.004);
    const sum = partials.reduce((all, [ratio, level, fade]) => all + level * Math.exp(-time / fade) * Math.sin(phase * ratio), 0);
    samples[place] = (samples[place] ?? 0) + attack * sum;
    phase += (2 * Math.PI * (to + (hertz - to) * Math.exp(-time / 0.08))) / RATE;
  }
}

for (const [name, { seconds, notes }] of Object.entries(tones)) {
  const samples = new Float64Array(Math.round(seconds * RATE));
  for (const note of notes) sing(note, samples);
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);

  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // plain samples
  file.writeUInt16LE(1, 22); // one channel
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  samples.forEach((sample, place) => {
    // It ends in silence, without a click.
    const end = Math.min(1, (samples.length - place) / (0.03 * RATE));
    file.writeInt16LE(Math.round((sample / loudest) * LOUDNESS * end * 32_767), 44 + place * 2);
  });
  writeFileSync(new URL(`../assets/tones/${name}.wav`, import.meta.url), file);
  console.log(`${name.padEnd(12)}${file.length} bytes`);
}
