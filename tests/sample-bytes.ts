/** Bytes that are the same in every run, and others for another seed. */
export const sampleBytes = (size: number, seed = 7): Uint8Array => Uint8Array.from({ length: size }, (_, at) => (at * 31 + seed) % 251);
