import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { apiRoot } from './engineAddress';
import { engineFetch } from './engineFetch';

let held: FunctionsMeta | null = null;
let loading: Promise<FunctionsMeta> | null = null;

/** The engine's function catalogue, or null before it is loaded. */
export function functionsMeta(): FunctionsMeta | null {
  return held;
}

/** Keeps the loaded catalogue for the life of the page. */
export function holdFunctionsMeta(catalogue: FunctionsMeta | null): void {
  held = catalogue;
}

/** The catalogue, asked for once; after a failure the next call asks again. */
export function loadFunctionsMeta(): Promise<FunctionsMeta> {
  if (held) return Promise.resolve(held);
  loading ??= fetchCatalogue().finally(() => {
    loading = null;
  });
  return loading;
}

async function fetchCatalogue() {
  const response = await engineFetch(`${apiRoot()}/public/v1/tools/functions`);
  const { results } = (await response.json()) as { results?: Partial<FunctionsMeta> };
  if (!results?.nodeTypes || !results.functions) throw new Error('malformed functions metadata');
  const catalogue = results as FunctionsMeta;
  holdFunctionsMeta(catalogue);
  return catalogue;
}
