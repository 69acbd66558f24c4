// Lets a module import a WebAssembly text file: `import bytes from './kernels.wat'` gives its binary form.
import { readFile } from 'node:fs/promises';

export function watPlugin() {
  return {
    name: 'wat',
    enforce: 'pre',
    async load(id) {
      const file = id.split('?')[0];
      if (!file.endsWith('.wat')) return null;
      const { default: wabt } = await import('wabt');
      const module = (await wabt()).parseWat(file, await readFile(file, 'utf8'), { simd: true });
      const { buffer } = module.toBinary({});
      module.destroy();
      const text = Buffer.from(buffer).toString('base64');
      return {
        code: `export default Uint8Array.from(atob('${text}'), (c) => c.charCodeAt(0));`,
        moduleType: 'js',
      };
    },
  };
}
