/*
 * Infers entry bounds for the continuous nodes of all networks from a single calculation, and
 * tells later whether those bounds still fit their network. The run works on a snapshot of the
 * model with one temporary case, then reads the store again and writes to the model that is open
 * by then. A key of the network's structure, taken from the snapshot, is stored beside the bounds;
 * staleness is a comparison of that key with a fresh one. Failures come back as a result with an
 * error text.
 */
import type { Case, EntryValidation, Model, Network } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { calculationRefusal } from '../../engine/planning/calculationRefusal';
import { MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { resultValueRange, type ValueBounds } from '../../rules/entries/valueBounds';

/**
 * Names the temporary case that is sent to the engine; it is not added to the open model.
 */
const CALIBRATION_CASE_ID = '__calibration__';

/** "current": as the observations of a case leave it; "none": without any. */
type Basis = NonNullable<EntryValidation['basis']>;

export interface Calibration {
  ok: boolean;
  /** Nodes that got bounds. */
  count: number;
  /**
   * Counts all networks of the model, including those in which no node got bounds.
   */
  networks: number;
  error?: string;
}

/** Calculates the model once and takes the range of each result as what may be entered for the node. */
export async function calibrateEntryBounds(basis: Basis, caseId?: string): Promise<Calibration> {
  const { model, activeCaseId, particle, setCalibrating } = useModelStore.getState();
  // Without a given case the active one is used. For "none" a passed case id is ignored.
  const basisCase = basis === 'current' ? (caseId ?? activeCaseId) : undefined;
  const observations = (basisCase && caseById(model, basisCase)?.observations) || [];
  const calibration: Case = { id: CALIBRATION_CASE_ID, observations, results: [] };
  const failed = (error: string): Calibration => ({ ok: false, count: 0, networks: 0, error });
  // Checked before the calibrating flag is raised, so a refusal leaves the flag untouched.
  const refusal = calculationRefusal(model);
  if (refusal) return failed(refusal);
  setCalibrating(true);
  try {
    // The temporary case replaces all others, so the first answer is the one wanted. An empty
    // answer throws here and ends in the catch below.
    const [{ results }] = await calculatePerCase(
      { ...model, dataSets: [calibration] },
      { particle, ownModel: true, source: 'Entry ranges' },
    );
    await calculationEnded();
    // Read again after the waiting, since the user may have edited or replaced the model. Edits to
    // the same model are kept: the bounds are merged into its present nodes.
    const { model: open, putDerivedBounds } = useModelStore.getState();
    if (open.id !== model.id) return failed(MODEL_CHANGED_MEANWHILE);
    const { count, networks } = withInferredBounds(open, results, {
      sent: model,
      basis,
      ...(basisCase && { basisCase }),
    });
    if (!putDerivedBounds(networks)) return failed(MODEL_CHANGED_MEANWHILE);
    return { ok: true, count, networks: networks.length };
  } catch (error) {
    return failed((error as Error).message);
  } finally {
    // Runs on every way out of the try block, early returns included, so the flag cannot stay
    // raised.
    setCalibrating(false);
  }
}

interface CalibrationRun {
  /** The model that was calculated. */
  sent: Model;
  basis: Basis;
  basisCase?: string;
}

/** Bounds that the user has set stay. */
function withInferredBounds(
  model: Model,
  results: Case['results'],
  { sent, basis, basisCase }: CalibrationRun,
): { networks: Network[]; count: number } {
  let count = 0;
  const calibratedAt = Date.now();
  const networks = model.networks.map((network) => {
    const nodes = network.nodes.map((node) => {
      if (!isContinuousNode(node) || node.entryBounds?.source === 'manual') return node;
      const range = resultValueRange(findObservationEntry(results, network.id, node.id)?.resultValues);
      // Without a usable range the node stays as it is, along with bounds from an earlier run.
      if (!range) return node;
      count++;
      // Rounded to the six digits that are also shown and compared when drift is looked for.
      const [min, max] = [range.min, range.max].map((end) => Number(formatSignificant(end, 6)));
      return { ...node, entryBounds: { min, max, source: 'calibrated' as const } };
    });
    // The case of an earlier run is taken out first; otherwise a run without a case would still
    // name it.
    const { basisCase: _, ...kept } = network.entryValidation ?? {};
    // The kept settings come first so that the new values win. A user's choice to switch
    // enforcement off survives, as only a missing value becomes true.
    const entryValidation: EntryValidation = {
      ...kept,
      enabled: kept.enabled ?? true,
      calibratedAt,
      basis,
      ...(basisCase && { basisCase }),
      // What was edited during the run makes the bounds stale.
      signature: networkStructureKey(networkById(sent, network.id) ?? network),
    };
    return { ...network, nodes, entryValidation };
  });
  return { networks, count };
}

/** Changes with everything that the ranges of a network's nodes rest on. */
function networkStructureKey({ nodes, links }: Pick<Network, 'nodes' | 'links'>): string {
  // A continuous node price without states gives "price:ContinuousInterval:0:Normal(0, 1)", and a
  // link from a to b adds "a->b". Order counts too: the same nodes in another sequence give
  // another key.
  return [
    ...nodes.map(({ id, configuration: { type, states = [], table } }) =>
      [id, type, states.length, table?.expressions?.[0] ?? ''].join(':'),
    ),
    ...links.map(({ parent, child }) => `${parent}->${child}`),
  ].join(';');
}

/** Whether the network changed since its bounds were derived. */
export function areBoundsStale(network: Network): boolean {
  // Bounds without a recorded time or signature are not reported as stale, since there is nothing
  // to compare.
  const { calibratedAt, signature } = network.entryValidation ?? {};
  return !!calibratedAt && !!signature && signature !== networkStructureKey(network);
}

/** "10 – 20", "−∞ – 5". */
export function formatBoundRange(bounds: ValueBounds | null | undefined): string {
  // Missing bounds give a dash, whereas bounds with one open end still show the other.
  if (!bounds) return '—';
  const { min, max } = bounds;
  return `${min === null ? '−∞' : formatSignificant(min, 6)} – ${max === null ? '∞' : formatSignificant(max, 6)}`;
}
