import type { CalculationSignature } from '../../engine/routes/particleSetRoutes';
import type { ParticleSetManifest } from './particleSetManifest';

/** A saved particle set as lists carry it. */
export interface ParticleSetMatch {
  /** The case that it belongs to; empty when unknown. */
  dataSet: string;
  /** Of the calculation that it came from; empty when unknown. */
  signature: string;
  source: 'local' | 'cloud';
  /** Of a file on this computer. */
  path?: string;
  name?: string;
  /** Milliseconds since the epoch; 0 when unknown. */
  modified: number;
  /** In bytes. */
  size?: number;
  /** Of a set in the cloud, which carries its manifest with it. */
  setId?: string;
  manifest?: ParticleSetManifest;
}

export interface ParticleSetEntry {
  match: ParticleSetMatch;
  manifest: ParticleSetManifest | null;
}

/** What the sets of one calculation have in common. */
export interface ParticleArchivePlan {
  modelName: string;
  user?: string;
  appVersion?: string;
  sigs: CalculationSignature[];
}
