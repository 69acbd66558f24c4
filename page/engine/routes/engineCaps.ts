import { setEngineBuild } from '../client/modelToken';
import { setSharedOneWay } from '../commonSources/sharedHubs';
import { getEngineVersion } from './engineVersion';

/** What the engine now serving can do beyond the ordinary. It may send further flags. */
interface EngineCaps {
  /** Calculates dynamic networks inside one ordinary calculation. */
  dbnPlan?: boolean;
  /** Dynamic networks may be calculated and stored per case. */
  dbnPerCase?: boolean;
  /** Common sources may be read through One-way links. */
  sharedOneWay?: boolean;
  /** The routes of dynamic networks take a calculation mode. */
  dbnCalculationMode?: boolean;
  /** The engine takes a calculation mode at all. */
  calculationMode?: boolean;
  /** The engine can take the exact routes that it offered. */
  takeOffered?: boolean;
  [flag: string]: boolean | undefined;
}

const ASK_AGAIN_MS = 60_000;

let askedAt = 0;
let asked: Promise<EngineCaps> | null = null;
let known: EngineCaps = {};

/** Asks the engine at most once a minute; no flags when it does not answer. */
export function engineCaps(): Promise<EngineCaps> {
  if (asked && Date.now() - askedAt <= ASK_AGAIN_MS) return asked;
  askedAt = Date.now();
  const request = askCaps(() => asked === request);
  asked = request;
  return request;
}

/** The flags of the last answer. */
export function engineCapsNow(): EngineCaps {
  return known;
}

/** For another engine: the next `engineCaps` asks again. */
export function resetEngineCaps(): void {
  askedAt = 0;
  asked = null;
  known = {};
  setSharedOneWay(false);
}

async function askCaps(isCurrent: () => boolean): Promise<EngineCaps> {
  try {
    const version = await getEngineVersion();
    const caps: EngineCaps = version?.caps ?? version?.capabilities ?? {};
    // A late answer of an engine that was replaced meanwhile says nothing of the new one.
    if (!isCurrent()) return caps;
    setEngineBuild(version?.coreBuild);
    known = caps;
    setSharedOneWay(!!caps.sharedOneWay);
    return caps;
  } catch {
    return {};
  }
}
