/*
 * Works out which nodes can be the target or an input of a sensitivity analysis, and keeps the
 * page's choices in line with that. `sensitivityCandidates` sorts the nodes for one place, that is
 * a scope, target and case, and the other functions build on its answer. `startChoices` turns
 * stored settings into choices and passes them through `movedChoices`, which also serves each
 * later change of place. `refusalOf` then tells whether the result can be run.
 */
import { activeTrails } from '../../../common/document/activeTrails';
import type { Model } from '../../../common/document/documentTypes';
import { networkOfKey, nodeOfKey } from '../../../common/document/ids';
import { knownInCase } from '../../model/cases/knownInCase';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { ownCases, userNetworks } from '../../model/networks/ownedNetworks';
import type { Renames } from '../../widgets/useFollowed';
import {
  followedKey,
  isConstantNode,
  type ParticleScope,
  resolveParticleScope,
  type ScopeEntry,
  WHOLE_MODEL,
} from '../particles/particleScope';
import { DD_INPUT_LIMIT } from './sensitivityTexts';
import type { SensitivityAnalysis, SensitivitySettings } from './sensitivityTypes';

/** What the user has chosen on the page. */
export interface SensitivityChoices {
  /** A network, or `WHOLE_MODEL`. */
  networkId: string;
  /**
   * Decides where the target lies when the scope is the whole model; for a single network,
   * `networkId` does.
   */
  targetNetwork: string;
  /** A node id, "" without one. */
  target: string;
  /** The case shown, and all that are read. */
  caseId: string;
  selCases: string[];
  /** Keys of the inputs of the manual mode. */
  inputs: ReadonlySet<string>;
  mode: 'auto' | 'manual';
  topN: number;
  manualTopN: number | null;
  /**
   * Text as the user types it, such as “5, 95”; stored settings hold a list of numbers instead.
   */
  percentiles: string;
  clipFrom: number;
  clipTo: number;
  sample: boolean;
}

/** The nodes that can be the target or an input, given the choices. */
export interface SensitivityCandidates {
  scope: ParticleScope;
  /** The networks whose nodes are read together. */
  netIds: string[];
  /**
   * Nodes of the target's network that the case doesn't fix, without those configured as inputs.
   */
  targets: ScopeEntry[];
  /** The target cannot vary in the case. */
  targetFixed: boolean;
  eligible: ScopeEntry[];
  leftOut: { entry: ScopeEntry; reason: string }[];
}

type Place = Pick<SensitivityChoices, 'networkId' | 'targetNetwork' | 'target' | 'caseId'>;

export function sensitivityCandidates(model: Model, particle: boolean, place: Place): SensitivityCandidates {
  const { networkId, target, caseId } = place;
  const scope = resolveParticleScope(model, particle, networkId);
  // Node ids are looked up together with this network, so a node of the same id elsewhere isn't
  // taken for the target.
  const home = scope.wholeModel ? place.targetNetwork : networkId;
  const netIds = scope.wholeModel ? scope.groupNetIds(home) : [home].filter(Boolean);
  const fixed = scope.observedKeys(caseId);
  const isFixed = (entry: ScopeEntry) => fixed.has(scope.entryKey(entry));
  const isTarget = ({ n, netId }: ScopeEntry) => n.id === target && netId === home;
  // Dependence is traced within a single network. For the whole model it stays undefined, and no
  // node is left out for lack of a connection.
  const connected = scope.wholeModel ? undefined : connectedNodes(model, { ...place, networkId: home });

  const eligible: ScopeEntry[] = [];
  const leftOut: SensitivityCandidates['leftOut'] = [];
  for (const entry of scope.entriesFor(netIds)) {
    if (isTarget(entry)) continue;
    const reason = isLeftOut(entry, isFixed(entry), !connected || connected.has(entry.n.id));
    if (reason) leftOut.push({ entry, reason });
    else eligible.push(entry);
  }
  const inHome = scope.entriesFor([home]);
  return {
    scope,
    netIds,
    targets: inHome.filter((entry) => !isFixed(entry) && !entry.n.configuration.input),
    targetFixed: inHome.some((entry) => isTarget(entry) && isFixed(entry)),
    eligible,
    leftOut,
  };
}

/**
 * Answers an empty text for a node that may be an input. The first reason that applies wins, so a
 * constant node that is also observed is said to have a single state.
 */
function isLeftOut(entry: ScopeEntry, isFixed: boolean, isConnected: boolean) {
  if (isConstantNode(entry.n) && !entry.n.configuration.input) return 'has a single state, so it cannot vary';
  if (isFixed) return 'fixed by an observation or inference in this case';
  return isConnected
    ? ''
    : 'can’t affect the target here (d-separated from it given this case’s observations)';
}

/** The nodes that the target still depends on, given what the case observes in its network. */
function connectedNodes(model: Model, { networkId, target, caseId }: Place): Set<string> {
  const network = networkById(model, networkId);
  // Without a target nothing is connected, so no node is eligible.
  if (!network || !target) return new Set();
  const known = knownInCase(model, caseById(model, caseId));
  // What is known may span several networks; the keys are narrowed to this one and cut to node
  // ids, because the trails are followed within it.
  const [certain, evidence, forced] = [known.certain, known.evidence, known.forced].map(
    (keys) => new Set([...keys].filter((key) => networkOfKey(key) === networkId).map(nodeOfKey)),
  );
  return new Set(activeTrails(network, target, certain, evidence, forced).nodes);
}

/** Why nothing can be run; empty when it can. */
export function refusalOf(
  { target, mode }: Pick<SensitivityChoices, 'target' | 'mode'>,
  { targetFixed }: SensitivityCandidates,
  inputs: readonly unknown[],
  usesParticles: boolean,
): string {
  // The order matters: without a target, or with a fixed one, the inputs are usually empty too,
  // and the first message names the actual cause.
  if (!target) return 'Pick a target node first.';
  if (targetFixed)
    return 'The target is fixed to a single value in this case (by an observation or inference), so it has no sensitivity. Pick a target that varies, or a case that leaves it free.';
  if (!inputs.length)
    return mode === 'auto'
      ? 'No inputs can change the target given this case’s observations.'
      : 'No input nodes are available for this target in this case — every candidate is fixed by an observation or inference, or d-separated from the target.';
  // Counts the inputs that would be read, so 50 pass and 51 are refused; particles have no such
  // limit here.
  if (!usesParticles && inputs.length > DD_INPUT_LIMIT)
    return `${inputs.length} input nodes selected — Dynamic Discretisation runs a separate computation per input, so this many is too slow. Narrow the selection (search, or Top 5 / Top 10), or use up to ${DD_INPUT_LIMIT}.`;
  return '';
}

/**
 * The same choices in another place: the target stays where it can. So do inputs that the user chose among several,
 * unless he takes another target or scope; else every input is chosen.
 */
export function movedChoices(
  model: Model,
  particle: boolean,
  choices: SensitivityChoices,
  place: Partial<SensitivityChoices>,
): SensitivityChoices {
  const moved = { ...choices, ...place };
  // Asked twice: the targets don't depend on the chosen target, but the eligible inputs do, so the
  // target has to be settled first.
  const { targets } = sensitivityCandidates(model, particle, moved);
  // With level as the target and a case that observes it, the first free node takes over; if none
  // is free, the target is empty.
  const target = targets.some(({ n }) => n.id === moved.target) ? moved.target : (targets[0]?.n.id ?? '');
  const { eligible, scope } = sensitivityCandidates(model, particle, { ...moved, target });
  const isChosen = (entry: ScopeEntry) => choices.inputs.has(scope.entryKey(entry));
  // A selection is kept in the manual mode if the target wasn't set and the scope is the same, at
  // least one chosen input is eligible in the new place, and not all were chosen in the old one.
  // If rain observed leaves level as the sole input, choosing it means “all”, and a case without
  // observations then gets rain and level.
  const keepsInputs =
    moved.mode === 'manual' &&
    !place.target &&
    moved.networkId === choices.networkId &&
    eligible.some(isChosen) &&
    !sensitivityCandidates(model, particle, choices).eligible.every(isChosen);
  // A kept selection is passed on whole, including keys that aren't eligible in the new place, so
  // they count again on the way back.
  return { ...moved, target, inputs: keepsInputs ? choices.inputs : new Set(eligible.map(scope.entryKey)) };
}

/**
 * Keeps the choices on the same things after ids change. The target and the input keys are looked
 * up with the old target network, so they must not be given its new id.
 */
export function followedChoices(choices: SensitivityChoices, renames: Renames): SensitivityChoices {
  const { networkId, targetNetwork, target, caseId, selCases, inputs } = choices;
  return {
    ...choices,
    networkId: renames.networkId(networkId),
    targetNetwork: renames.networkId(targetNetwork),
    target: renames.nodeId(targetNetwork, target),
    caseId: renames.caseId(caseId),
    selCases: selCases.map(renames.caseId),
    inputs: new Set([...inputs].map((key) => followedKey(key, targetNetwork, renames))),
  };
}

/** The network of the target when the page changes to the whole model or to one network. */
export function homeInScope(
  model: Model,
  particle: boolean,
  { targetNetwork }: SensitivityChoices,
  networkId: string,
) {
  if (networkId !== WHOLE_MODEL) return networkId;
  const { joinedNetIds } = resolveParticleScope(model, particle, networkId);
  // Keeps the target's network if it is among the joined ones, else takes the first of those; with
  // none joined it stays.
  return joinedNetIds.has(targetNetwork) ? targetNetwork : ([...joinedNetIds][0] ?? targetNetwork);
}

/** The choices with which the page of an analysis opens. */
export function startChoices(
  model: Model,
  particle: boolean,
  analysis: SensitivityAnalysis,
): SensitivityChoices {
  const { scope, settings } = analysis;
  const firstNetwork = (userNetworks(model)[0] ?? model.networks[0])?.id ?? '';
  const networkId = scope.networkId || firstNetwork;
  const target = settings.targetNode ?? scope.targetNode ?? '';
  // The stored target network comes first, then that of the scope. If neither is found, the first
  // network with a node of the target's id is taken.
  const home =
    networkById(model, settings.targetNetwork) ??
    networkById(model, networkId) ??
    model.networks.find(({ nodes }) => nodes.some(({ id }) => id === target));
  const cases = ownCases(model);
  const stored = settings.dataSetId ?? scope.dataSetId;
  // Looks by id, then by `uid`, then takes the first case. The check for an empty `uid` keeps a
  // case without one from matching a scope without one.
  const known =
    caseById(model, stored) ?? cases.find(({ uid }) => uid && uid === scope.dataSetUid) ?? cases[0];
  const caseId = known?.id ?? '';
  // In the order of the model's cases; ids that are no longer there drop out.
  const selCases = cases.map(({ id }) => id).filter((id) => settings.selCases?.includes(id));
  const {
    percentiles,
    sensLowerPercentileValue: clipFrom = 0,
    sensUpperPercentileValue: clipTo = 100,
  } = settings.reportSettings ?? {};
  // The place is left as it is, but the call still checks the target. As `inputs` is empty, no
  // selection can be kept and all eligible inputs are chosen.
  const opened = movedChoices(
    model,
    particle,
    {
      networkId,
      targetNetwork: home?.id ?? firstNetwork,
      target,
      caseId,
      selCases: selCases.includes(caseId) ? selCases : [caseId],
      inputs: new Set(),
      mode: settings.mode ?? 'auto',
      topN: settings.topN ?? 10,
      manualTopN: settings.manualTopN ?? null,
      percentiles: percentiles?.length ? percentiles.join(', ') : '5, 25, 50, 75, 95',
      clipFrom,
      clipTo,
      sample: !!settings.sample,
    },
    {},
  );
  const inputs = storedInputs(settings, opened, resolveParticleScope(model, particle, networkId));
  // Stored inputs belong to the stored target. If that could not be kept, or none are stored, the
  // choice of all inputs stands.
  return inputs.size && opened.target === target ? { ...opened, inputs } : opened;
}

/** The inputs of the last run, as keys of the page. */
export function storedInputs(
  { sensitivityNodes = [] }: SensitivitySettings,
  { targetNetwork }: Pick<SensitivityChoices, 'targetNetwork'>,
  { keyOf }: Pick<ParticleScope, 'keyOf'>,
): Set<string> {
  // A plain string is a node of the target's network; an object can name another network and falls
  // back to the target's.
  return new Set(
    sensitivityNodes.map((each) =>
      typeof each === 'string' ? keyOf(targetNetwork, each) : keyOf(each.network ?? targetNetwork, each.node),
    ),
  );
}
