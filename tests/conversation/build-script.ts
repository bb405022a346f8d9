import { build } from 'vite';

async function buildChunks(entry: string, format: 'iife' | 'es') {
  const extensions = ['.web.ts', '.web.tsx', '.web.js', '.ts', '.tsx', '.mjs', '.js', '.json'];
  const built = await build({
    configFile: false,
    logLevel: 'error',
    mode: 'production',
    define: { __DEV__: 'false', 'process.env.EXPO_OS': '"web"', 'process.env.NODE_ENV': '"production"', global: 'globalThis' },
    resolve: { alias: [{ find: /^react-native$/, replacement: 'react-native-web' }], extensions },
    oxc: { jsx: { runtime: 'automatic', development: false } },
    build: { write: false, rollupOptions: { input: entry, output: { format } } },
  });
  const output = Array.isArray(built) ? built.flatMap((each) => each.output) : 'output' in built ? built.output : [];
  return output.filter((each) => each.type === 'chunk');
}

/** One script for the browser out of a module of the app's kind, as fast as the one that is shipped. */
export async function buildScript(entry: string): Promise<string> {
  const [chunk] = await buildChunks(entry, 'iife');
  if (chunk === undefined) throw new Error(`${entry} gave no script`);
  return chunk.code;
}

/** The same with what is loaded later in scripts of its own, by their names; the first is the module itself. */
export const buildScripts = async (entry: string): Promise<ReadonlyMap<string, string>> =>
  new Map((await buildChunks(entry, 'es')).map(({ fileName, code }) => [fileName, code]));
