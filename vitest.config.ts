import { defineConfig } from 'vitest/config';
import { watPlugin } from './scripts/watPlugin.mjs';

export default defineConfig({
  plugins: [watPlugin()],
  test: {
    include: ['{common,host,engine,page,scripts}/**/*.test.{ts,tsx}'],
    testTimeout: 120_000,
  },
});
