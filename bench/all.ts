import { loadFolder } from '../tests/load-folder';
import type { Benchmark } from './benchmark';

/** Every benchmark by its name: one file of this folder each, which exports `benchmark`. */
export const allBenchmarks = () => loadFolder<Benchmark>(new URL('.', import.meta.url), 'benchmark');
