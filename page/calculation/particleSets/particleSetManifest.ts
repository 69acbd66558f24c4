/** What a saved particle set tells of itself. Any member may be missing. */
export interface ParticleSetManifest {
  createdBy?: { user?: string; owner?: string };
  /** An ISO date and time. */
  createdAt?: string;
  model?: {
    modelName?: string;
    modelHash?: string;
    signature?: string;
    /** Without evidence the particles are the prior's. */
    case?: { dataSet?: string; evidence?: Record<string, unknown> };
  };
  how?: {
    engine?: string;
    /** All networks were calculated as one. */
    crossNetworkJoint?: boolean | string;
    engineBuild?: { coreParticleBuild?: string; coreBuild?: string };
    appVersion?: string;
    seed?: number | string;
  };
  networks?: ManifestNetwork[];
  checksum?: { algorithm?: string };
  note?: string;
  /** Of a set in the cloud. */
  id?: string;
  savedAt?: string;
  size?: number;
}

export interface ManifestNetwork {
  id?: string;
  name?: string;
  /** The archive's member with the network's particles. */
  file?: string;
  particles?: number;
  diagnostics?: NetworkAccuracy;
}

/** How far a network's particles came. Widths are fractions of the figure. */
export interface NetworkAccuracy {
  particles?: number;
  accuracy?: string;
  relCi?: number;
  targetSe?: number;
  attempts?: { particles?: number; relCi?: number; requiredCi?: number }[];
}

/** What a member must be to be read: one of these types, a record or a list of such members. */
type Wanted = string[] | { [member: string]: Wanted } | { listOf: Wanted };

const TEXT = ['string'];
const NUMBER = ['number'];
const ACCURACY: Wanted = {
  particles: NUMBER,
  accuracy: TEXT,
  relCi: NUMBER,
  targetSe: NUMBER,
  attempts: { listOf: { particles: NUMBER, relCi: NUMBER, requiredCi: NUMBER } },
};
const MANIFEST: Wanted = {
  createdBy: { user: TEXT, owner: TEXT },
  createdAt: TEXT,
  model: {
    modelName: TEXT,
    modelHash: TEXT,
    signature: TEXT,
    case: { dataSet: TEXT, evidence: ['object'] },
  },
  how: {
    engine: TEXT,
    crossNetworkJoint: ['boolean', 'string'],
    engineBuild: { coreParticleBuild: TEXT, coreBuild: TEXT },
    appVersion: TEXT,
    seed: ['number', 'string'],
  },
  networks: { listOf: { id: TEXT, name: TEXT, file: TEXT, particles: NUMBER, diagnostics: ACCURACY } },
  checksum: { algorithm: TEXT },
  note: TEXT,
  id: TEXT,
  savedAt: TEXT,
  size: NUMBER,
};

/** The manifest without what is not as it should be: the file may come from anywhere. Null for anything else. */
export function readParticleManifest(found: unknown): ParticleSetManifest | null {
  return (fitting(found, MANIFEST) as ParticleSetManifest | undefined) ?? null;
}

function fitting(value: unknown, wanted: Wanted): unknown {
  if (value === null || value === undefined) return undefined;
  if (Array.isArray(wanted)) return wanted.includes(typeof value) ? value : undefined;
  if ('listOf' in wanted)
    return Array.isArray(value) ? value.flatMap((each) => fitting(each, wanted.listOf) ?? []) : undefined;
  if (typeof value !== 'object') return undefined;
  const members = Object.entries(wanted).map(([name, inner]) => [
    name,
    fitting((value as Record<string, unknown>)[name], inner),
  ]);
  return Object.fromEntries(members.filter(([, member]) => member !== undefined));
}
