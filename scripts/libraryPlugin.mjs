import { readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const library = join(dirname(fileURLToPath(import.meta.url)), '..', 'library');
const INDEX = 'library-index.json';

/** Brings the library to the page: its items as they are, and the index that lists them. */
export function libraryPlugin() {
  return {
    name: 'library',
    async generateBundle() {
      this.emitFile({ type: 'asset', fileName: `library/${INDEX}`, source: await libraryIndex() });
      for (const file of itemFiles())
        this.emitFile({
          type: 'asset',
          fileName: `library/${file}`,
          source: readFileSync(join(library, file)),
        });
    },
    configureServer({ middlewares }) {
      middlewares.use('/library', (request, response, next) => {
        const path = request.url.slice(1);
        const file = itemFiles().find((each) => encodeURI(each) === path);
        if (path === INDEX) libraryIndex().then((index) => response.end(index), next);
        else if (file) response.end(readFileSync(join(library, file)));
        else next();
      });
    },
  };
}

/** Its builder reads models as the page does. Imported only here, it doesn't make the page's files part of Vite's settings. */
async function libraryIndex() {
  const { module } = await runnerImport(join(library, 'buildLibraryIndex.ts'));
  return JSON.stringify(module.buildLibraryIndex(library));
}

/** All that lies in the folders of the shelves. */
function itemFiles() {
  return readdirSync(library, { recursive: true })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => file.includes('/') && statSync(join(library, file)).isFile());
}
