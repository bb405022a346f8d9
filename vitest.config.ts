import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';

/** Ends the run with one plain line. */
const lastLine: Reporter = {
  onTestRunEnd(modules, errors) {
    const count = { passed: 0, failed: errors.length, skipped: 0, pending: 0 };
    for (const module of modules) {
      for (const test of module.children.allTests()) count[test.result().state]++;
      if (module.errors().length > 0) count.failed++;
    }
    process.once('exit', () => {
      console.log(`${count.passed} passed, ${count.failed} failed${count.skipped > 0 ? `, ${count.skipped} skipped` : ''}`);
    });
  },
};

const shared = {
  resolve: {
    alias: [{ find: /^react-native$/, replacement: 'react-native-web' }],
    extensions: ['.web.ts', '.web.tsx', '.web.js', '.ts', '.tsx', '.mjs', '.js', '.json'],
  },
  define: { __DEV__: 'true' },
};
const common = {
  isolate: false,
  // A limit is only for what never comes: beside other programs all of it may take ten times as long.
  testTimeout: 300_000,
  expect: { poll: { timeout: 40_000 } },
  restoreMocks: true,
  unstubGlobals: true,
  setupFiles: './tests/setup.ts',
};

export default defineConfig({
  test: {
    reporters: [['default', { summary: false }], lastLine],
    projects: [
      {
        ...shared,
        test: {
          ...common,
          name: 'logic',
          include: ['{lib,shared,src,sandbox}/**/*.test.ts', '{tests/{contracts,phone,promises,scenarios},bench}/**/*.test.ts'],
        },
      },
      {
        ...shared,
        test: {
          ...common,
          name: 'screens',
          include: ['src/**/*.test.tsx'],
          environment: 'happy-dom',
          execArgv: ['--require', './tests/screens/react-native-web.cjs'],
          server: { deps: { inline: [/react-native/, /expo/] } },
        },
      },
      {
        ...shared,
        test: {
          ...common,
          name: 'browser',
          testTimeout: 180_000,
          hookTimeout: 180_000,
          include: ['tests/browser/**/*.test.ts'],
          globalSetup: './tests/browser/setup.ts',
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
