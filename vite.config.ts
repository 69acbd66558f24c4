import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { libraryPlugin } from './scripts/libraryPlugin.mjs';

/** Each with all that it needs: a hundred small files take the window longer to fetch than to read. */
const WHOLE_FILES = [
  { name: 'start', tags: ['$initial' as const], priority: 1 },
  { name: 'workbench', test: /shell[\\/]Workbench\.tsx$/ },
];

export default defineConfig({
  root: join(import.meta.dirname, 'page'),
  base: './',
  plugins: [react(), libraryPlugin()],
  build: {
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
    sourcemap: false,
    rolldownOptions: { output: { codeSplitting: { groups: WHOLE_FILES } } },
  },
});
