import type { HeldStore } from '../held/documents';
import type { Pool } from '../work/pool';
import type { Runs } from '../work/runs';
import type { BuildFacts } from './buildFacts';

/** What the main thread keeps, and what a route that only reads or sets state gets. */
export interface Service {
  build: BuildFacts;
  memoryLimit: number;
  runs: Runs;
  pool: Pool;
  held: HeldStore;
}
