import { readFileSync, statSync } from 'node:fs';

/** What `build.json` beside the bundle says of it. */
export interface BuildFacts {
  version: string;
  /** Tag, count of commits, commit: "b1-14-g0a1b2c". */
  build: string;
  /** ISO times. `coreBuild` changes only with the engine's own code: clients then recalculate. */
  coreBuild: string;
  coreParticleBuild: string;
  apiBuild: string;
  serverBuild: string;
}

/** A bundle without the file was made while developing: the time of its program stands for every build time. */
export function readBuildFacts(program: URL): BuildFacts {
  const built = statSync(program).mtime.toISOString();
  const given = readJson(new URL('build.json', program));
  const coreBuild = given.coreBuild ?? built;
  return {
    version: '1.0.0',
    build: 'development',
    coreParticleBuild: coreBuild,
    apiBuild: coreBuild,
    serverBuild: coreBuild,
    ...given,
    coreBuild,
  };
}

/** The engine's name for people and clients; the build stands in the brackets. */
export function engineText({ version, build }: BuildFacts): string {
  return `built-in ${version} (${build})`;
}

function readJson(file: URL): Partial<BuildFacts> {
  try {
    const facts = Object.entries(JSON.parse(readFileSync(file, 'utf8')));
    return Object.fromEntries(facts.filter(([, value]) => typeof value === 'string'));
  } catch {
    return {};
  }
}
