import { useEffect, useMemo, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { newUuid } from '../../../common/document/ids';
import type { ArcStrength } from '../../../common/document/resultTypes';
import { ensureParticlesLoaded } from '../../calculation/particleSets/savedParticleSets';
import {
  type ArcInfluence,
  arcInfluenceByLink,
  arcInfluenceText,
  countUnjoinedParents,
} from '../../calculation/results/arcInfluence';
import { cancelCalculation } from '../../engine/client/calculatePerCase';
import { isHeldAsNow } from '../../engine/client/heldBases';
import { hasWarmModel } from '../../engine/client/modelToken';
import { arcStrengths, sameArcRows } from '../../engine/routes/arcStrengths';
import { reasonOf } from '../../engine/routes/routeClient';
import { hasSameBasis } from '../../model/basis/basis';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { EdgeInfluence } from './canvasDecoration';
import { isInfluenceShown } from './influenceOverlay';
import { type ParticleGeneration, useParticleGeneration } from './useParticleGeneration';

const store = useModelStore.getState;

interface Reading {
  influences: ReadonlyMap<string, ArcInfluence>;
  /** The engine holds no particles from which the influence could be read. */
  particlesMissing: boolean;
  error: string;
}

const NOTHING: Reading = { influences: new Map(), particlesMissing: false, error: '' };

export interface ArcInfluences extends Omit<Reading, 'influences'> {
  isShown: boolean;
  /** What the overlay adds to the links, by "<parent>|<child>". */
  edges: ReadonlyMap<string, EdgeInfluence>;
  generation: ParticleGeneration;
  /** So many links have no figure that could be read without sampling. */
  unjoined: number;
  readSampled(): void;
}

/** How strongly each parent of the active network drives its children in the active case. */
export function useArcInfluence(hasLinks: boolean): ArcInfluences {
  const isShown = useModelStore(isInfluenceShown);
  const networkId = useModelStore((state) => state.activeNetworkId);
  const caseId = useModelStore((state) => state.activeCaseId);
  const lastFullCalcMs = useModelStore((state) => state.lastFullCalcMs);
  const isCalculated = useModelStore(({ model }) => isShown && hasCalculation(model, networkId, caseId));
  const [reading, setReading] = useState(NOTHING);
  const [reads, setReads] = useState(0);
  const readAgain = () => setReads((count) => count + 1);
  // Asked for one network and case alone.
  const place = `${networkId}|${caseId}`;
  const [sampledPlace, setSampledPlace] = useState('');
  const sample = sampledPlace === place;

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is also read again after a calculation, and when asked to
  useEffect(() => {
    if (!isShown) {
      setReading(NOTHING);
      return;
    }
    const stopped = new AbortController();
    const show = (rows: ArcStrength[], { particlesMissing = false, error = '' } = {}) => {
      if (!stopped.signal.aborted)
        setReading({ influences: arcInfluenceByLink(rows, networkId), particlesMissing, error });
    };
    void readInfluence({ networkId, caseId, sample, isCalculated, signal: stopped.signal, show, readAgain });
    return () => stopped.abort();
  }, [isShown, networkId, caseId, lastFullCalcMs, isCalculated, reads, sample]);

  const { influences, particlesMissing, error } = reading;
  const generation = useParticleGeneration({
    isWanted: isShown && particlesMissing && hasLinks,
    isShown,
    onEnd: readAgain,
  });
  const edges = useMemo(
    () => new Map([...influences].map(([link, influence]) => [link, edgeInfluence(influence)])),
    [influences],
  );
  return {
    isShown: isShown && hasLinks,
    edges,
    particlesMissing,
    error,
    generation,
    unjoined: sample ? 0 : countUnjoinedParents(influences),
    readSampled: () => setSampledPlace(place),
  };
}

/** Otherwise the engine could only tell of a calculation before the last change. A saved set gives it one without results. */
function hasCalculation(model: Model, networkId: string, caseId: string) {
  const network = networkById(model, networkId);
  const each = caseById(model, caseId);
  return !!network && (!networkNeedsCalc(network, each) || (!!each && isHeldAsNow(model, each)));
}

interface InfluenceRequest {
  networkId: string;
  caseId: string;
  /** Also sample the links that have no exact joint. */
  sample: boolean;
  isCalculated: boolean;
  signal: AbortSignal;
  show(rows: ArcStrength[], trouble?: { particlesMissing?: boolean; error?: string }): void;
  readAgain(): void;
}

/** Shows what the case keeps, then what the engine says. */
async function readInfluence({
  networkId,
  caseId,
  sample,
  isCalculated,
  signal,
  show,
  readAgain,
}: InfluenceRequest) {
  const { model } = store();
  const each = caseById(model, caseId);
  const kept = isCalculated && Array.isArray(each?.arcStrengths) ? each.arcStrengths : [];
  const isHeld = () => hasWarmModel(undefined, model.id);
  const shown = networkById(model, networkId);
  const isRead = (rows: ArcStrength[]) =>
    !shown?.links.length || isDynamicNetwork(shown) || rows.some(({ network }) => network === networkId);
  // Without any, the figures of the case before go.
  show(kept);
  if (!isHeld()) {
    const isLoaded = await ensureParticlesLoaded(model, caseId ? [caseId] : []);
    if (signal.aborted) return;
    if (isLoaded) readAgain();
    else show(kept, { particlesMissing: !kept.length });
    return;
  }
  if (!isCalculated) {
    show([], { particlesMissing: true });
    return;
  }
  const calcId = newUuid();
  const cancel = () => void cancelCalculation(calcId);
  signal.addEventListener('abort', cancel);
  try {
    const rows = await arcStrengths(model, { dataSet: caseId, calcId, sample });
    if (signal.aborted) return;
    show(rows.length ? rows : kept, { particlesMissing: !isHeld() || !isRead(rows) });
    const isCurrent = hasSameBasis(model, store().model, { caseIds: [caseId] });
    if (rows.length && isCurrent && !sameArcRows(kept, rows)) store().setCaseArcStrengths(caseId, rows);
  } catch (error) {
    // Figures that came back by an undo, or with their engine, have no particles there any more.
    if (reasonOf(error) === 'not_calculated') show(kept, { particlesMissing: true });
    else show(kept, { error: (error as Error).message });
  } finally {
    signal.removeEventListener('abort', cancel);
  }
}

function edgeInfluence(influence: ArcInfluence): EdgeInfluence {
  const arcStrengthTip = arcInfluenceText(influence);
  if (!('norm' in influence)) return { arcStrengthTip };
  const { norm: arcStrength, mi: arcStrengthMi } = influence;
  return { arcStrengthTip, arcStrength, ...(arcStrengthMi !== undefined && { arcStrengthMi }) };
}
