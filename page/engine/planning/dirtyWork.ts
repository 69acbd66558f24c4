import type { Case, Model } from '../../../common/document/documentTypes';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import type { PlannedNetworks } from './plannedNetworks';

/** What is known of a stored answer of a dynamic network. */
export interface AnswerStamp {
  /** The step plan and settings that it was calculated for. */
  key: string;
  /** When it was stored. */
  version?: number;
}

export interface PlanInput {
  model: Model;
  /** Dynamic network id → its stored answer. */
  dbn: Record<string, AnswerStamp>;
  /** Dynamic network id → case id → its stored answer, for those that are calculated per case. */
  dbnCase: Record<string, Record<string, AnswerStamp>>;
  /** Calculates everything again. */
  all?: boolean;
  /** Restricts the plan to these networks and what they read. */
  targets?: readonly string[];
  /** The key that an answer would get now; null when the network cannot be planned. */
  stepKeyOf(networkId: string, caseId?: string): string | null;
  /** The dynamic network has an answer for each case. */
  caseDependent(networkId: string): boolean;
  /** Dynamic networks that read the same common sources. */
  sharedGroups: readonly (readonly string[])[];
  /** The case's results of the network come from another build of the engine. */
  staleOf?(each: Case, networkId: string): boolean;
}

/** Network id → the cases to calculate, or "every" for a dynamic network with one answer for all cases. */
export type DirtyWork = ReadonlyMap<string, ReadonlySet<string> | 'every'>;

export function isDirtyIn(dirty: DirtyWork, networkId: string, caseId: string): boolean {
  const cases = dirty.get(networkId);
  return cases === 'every' || !!cases?.has(caseId);
}

/**
 * What needs calculating for its own sake, or because something that it reads does. The members of a
 * common-source group are calculated together, so work on one may bring in others, and those their readers.
 */
export function dirtyWork(input: PlanInput, networks: PlannedNetworks): DirtyWork {
  const needsRun = ownNeeds(input, networks);
  const forced = new Map<string, Set<string> | 'every'>();
  let dirty = walk(input, networks, needsRun, forced);
  for (let pass = 0; pass < input.sharedGroups.length; pass++) {
    if (!forceGroups(input, networks, dirty, forced)) break;
    dirty = walk(input, networks, needsRun, forced);
  }
  return dirty;
}

type NeedsRun = (networkId: string, each?: Case) => boolean;

/** Whether a network must run whatever the others do; asked once for each case, as a step key costs a step plan. */
function ownNeeds(input: PlanInput, { isDynamic, networkById }: PlannedNetworks): NeedsRun {
  const known = new Map<string, boolean>();
  const find: NeedsRun = (id, each) => {
    if (input.all) return true;
    if (!isDynamic(id)) return networkNeedsCalc(networkById.get(id)!, each) || !!input.staleOf?.(each!, id);
    const stored = each ? input.dbnCase[id]?.[each.id] : input.dbn[id];
    if (!stored?.version) return true;
    const key = input.stepKeyOf(id, each?.id);
    return key === null || key !== stored.key;
  };
  return (id, each) => {
    const place = JSON.stringify([id, each?.id]);
    let needs = known.get(place);
    if (needs === undefined) known.set(place, (needs = find(id, each)));
    return needs;
  };
}

function walk(
  input: PlanInput,
  { order, parents, isDynamic, ordinaryCases, derivedCases }: PlannedNetworks,
  needsRun: NeedsRun,
  forced: DirtyWork,
): DirtyWork {
  const dirty = new Map<string, Set<string> | 'every'>();
  for (const id of order) {
    const sources = parents(id);
    if (isDynamic(id) && !input.caseDependent(id)) {
      if (needsRun(id) || forced.has(id) || sources.some((source) => dirty.has(source)))
        dirty.set(id, 'every');
      continue;
    }
    const cases = (!isDynamic(id) && derivedCases.get(id)) || ordinaryCases;
    const found = cases.filter(
      (each) =>
        needsRun(id, each) ||
        isDirtyIn(forced, id, each.id) ||
        sources.some((source) => isDirtyIn(dirty, source, each.id)) ||
        (!isDynamic(id) &&
          sources.some((source) => isDynamic(source) && readOlderAnswer(input, source, each))),
    );
    if (found.length) dirty.set(id, new Set(found.map((each) => each.id)));
  }
  return dirty;
}

/** The dynamic network was answered again since the case was calculated. */
function readOlderAnswer({ caseDependent, dbn, dbnCase }: PlanInput, dbnId: string, each: Case): boolean {
  const answer = caseDependent(dbnId) ? dbnCase[dbnId]?.[each.id] : dbn[dbnId];
  return !!answer?.version && !!each.dbnVersions && each.dbnVersions[dbnId] !== answer.version;
}

/** Adds the clean members of groups that have dirty ones to `forced`; false when there was nothing to add. */
function forceGroups(
  { sharedGroups, caseDependent }: PlanInput,
  { order, ordinaryCases }: PlannedNetworks,
  dirty: DirtyWork,
  forced: Map<string, Set<string> | 'every'>,
): boolean {
  let changed = false;
  for (const group of sharedGroups) {
    const members = group.filter((id) => order.includes(id));
    const caseIds = ordinaryCases
      .map(({ id }) => id)
      .filter((caseId) => members.some((id) => isDirtyIn(dirty, id, caseId)));
    if (!members.some((id) => dirty.has(id))) continue;
    for (const id of members) {
      if (!caseDependent(id)) {
        if (dirty.has(id) || forced.has(id)) continue;
        forced.set(id, 'every');
        changed = true;
        continue;
      }
      const added = caseIds.filter(
        (caseId) => !isDirtyIn(dirty, id, caseId) && !isDirtyIn(forced, id, caseId),
      );
      if (!added.length) continue;
      const before = forced.get(id);
      forced.set(id, new Set([...(before instanceof Set ? before : []), ...added]));
      changed = true;
    }
  }
  return changed;
}
