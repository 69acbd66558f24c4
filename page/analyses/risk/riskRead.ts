import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { AnalysisEngine } from '../../../common/routes/analysisRouteTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { commonSourceIds } from '../../engine/commonSources/sharedHubs';
import { runRisk } from '../../engine/routes/analysisRoutes';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { caseById } from '../../model/document/modelLookUps';
import { noTailFiguresNote } from '../blocks/ddFallback';
import type { NodeRef } from '../blocks/nodeRefs';
import { describeLeftOutNodes } from '../pickers/leftOutNodes';
import { ddRiskFigures } from './ddRiskFigures';
import { RISK_LEVELS } from './riskLevels';
import { caseResultOf, type RiskCaseResult, type RiskReport } from './riskReport';

interface RiskRequest {
  nodes: readonly NodeRef[];
  caseIds: readonly string[];
}

interface RiskRead {
  report: RiskReport;
  /** The engine of the analysis. */
  engine: AnalysisEngine;
  /** The last calculation of a case left out a network of the nodes. */
  isNetworkMissing: boolean;
}

/** Reads the tails case by case: from the engine's particles, and from the results of what was discretised. */
export async function readRiskFigures(
  { model, signal, calcId }: AnalysisRun & { model: Model },
  { nodes, caseIds }: RiskRequest,
): Promise<RiskRead> {
  const cases: RiskCaseResult[] = [];
  // The engine holds no draws of what was calculated together with networks over time.
  const together = commonSourceIds(model);
  let isNetworkMissing = false;
  for (const caseId of caseIds) {
    throwIfCancelled(signal);
    const each = caseById(model, caseId);
    // The engine may hold particles of a case that shows no results, as after its analyses were computed anew.
    const isHeld = !each?.engine && modelDefaultEngine(model) === 'particle';
    const sampled = nodes.filter(({ network }) => isHeld || isOnParticles(each, network));
    const drawn = sampled.filter(({ network }) => !network || !together.includes(network));
    const figures = ddRiskFigures(
      model,
      caseId,
      nodes.filter((node) => !drawn.includes(node)),
    );
    if (!drawn.length) {
      cases.push({ caseId, engine: sampled.length ? 'tpx' : 'dd', nodes: figures });
      continue;
    }
    const config = { nodes: drawn, dataSet: caseId, alphas: RISK_LEVELS, calcId };
    const answer = await runRisk(model, config, { signal });
    isNetworkMissing ||= !!answer.reportSummary?.networksNotCalculated?.length;
    const read = caseResultOf(caseId, { ...answer, engine: 'tpx' });
    cases.push({ ...read, nodes: [...read.nodes, ...figures] });
  }
  if (!cases.some((each) => each.nodes.length)) throw new Error(nothingRead(cases));
  const engines = new Set(cases.map(({ engine }) => engine!));
  const [first] = engines;
  return {
    report: { engine: engines.size > 1 ? 'mixed' : first, alphas: RISK_LEVELS, cases },
    engine: engines.has('tpx') ? 'tpx' : 'dd',
    isNetworkMissing,
  };
}

function nothingRead(cases: readonly RiskCaseResult[]) {
  const notes = new Set(cases.flatMap(leftOutNotes));
  return [...notes].join(' ') || 'No results for the selected nodes in the selected case(s) — recalculate.';
}

/** Why nodes have no figures in a case. */
export function leftOutNotes({ notCovered, notCoveredDetail, skippedDiscrete }: RiskCaseResult): string[] {
  return [describeLeftOutNodes(notCovered, notCoveredDetail), noTailFiguresNote(skippedDiscrete)].filter(
    (note) => note !== null,
  );
}
