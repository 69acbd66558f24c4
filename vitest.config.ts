import { defineConfig } from 'vitest/config';
import { watPlugin } from './scripts/watPlugin.mjs';

/** Rules and edits, whose many short files would load the same modules each. */
const PLAIN = '{common,page/model,page/rules,page/data,page/tables}/**/*.test.{ts,tsx}';

export default defineConfig({
  plugins: [watPlugin()],
  test: {
    // Only what hangs ends: a busy machine may take long.
    testTimeout: 120_000,
    projects: [
      {
        extends: true,
        test: {
          name: 'apart',
          include: ['{common,host,engine,page,scripts}/**/*.test.{ts,tsx}'],
          exclude: [PLAIN, '**/node_modules/**'],
        },
      },
      {
        extends: true,
        test: {
          name: 'together',
          include: [PLAIN],
          isolate: false,
          setupFiles: 'page/model/store/testing/emptyStore.ts',
        },
      },
    ],
  },
});
