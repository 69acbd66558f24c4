import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { libraryPlugin } from './scripts/libraryPlugin.mjs';

export default defineConfig({
  root: join(import.meta.dirname, 'page'),
  base: './',
  plugins: [react(), libraryPlugin()],
  build: { target: 'chrome120', chunkSizeWarningLimit: 4000, sourcemap: false },
});
