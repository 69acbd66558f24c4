import type { BuildFacts } from './buildFacts';
import type { HeldStore } from './documents';
import type { Pool } from './pool';
import type { Runs } from './runs';

/** What the main thread keeps, and what a route that only reads or sets state gets. */
export interface Service {
  build: BuildFacts;
  memoryLimit: number;
  runs: Runs;
  pool: Pool;
  held: HeldStore;
}
