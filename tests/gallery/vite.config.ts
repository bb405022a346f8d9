import { defineConfig } from 'vite';

const extensions = ['.web.ts', '.web.tsx', '.web.js', '.ts', '.tsx', '.mjs', '.js', '.json'];

/** The app's components in a page of their own, without the app: `npx vite tests/gallery`, then `/#kit`. */
export default defineConfig(({ mode }) => ({
  root: import.meta.dirname,
  cacheDir: '../../node_modules/.cache/gallery',
  resolve: { alias: [{ find: /^react-native$/, replacement: 'react-native-web' }], extensions },
  // Some packages import types as if they were values.
  optimizeDeps: { rolldownOptions: { resolve: { extensions }, shimMissingExports: true } },
  define: { __DEV__: String(mode !== 'production'), 'process.env.EXPO_OS': '"web"', global: 'globalThis' },
}));
