/*
 * Looks up the posterior and classical figures of one regression term by its id, on the scale that
 * was asked for. The reader indexes the learned coefficients, the learned parameters and the
 * network's nodes once, and each read then works from those indexes. A coefficient known on both
 * scales comes first, then the statistics of the node, with the learned parameter summary standing
 * in where the network has no such node. Classical figures go under a key of their own, so either
 * side can be absent without the other.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { CoefficientFigures, LearnedNode } from '../../../common/document/resultTypes';
import type { ClassicalFitRecord } from '../../../common/routes/learningRouteTypes';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { classicalTermFigures, classicalTermOf } from './classicalFigures';
import { markedScale } from './figureMarks';
import type { ClassicalFigures, EngineAnswers, FittedTerm } from './fittedModel';
import { centralInterval } from './learningTexts';

export interface FigureReader {
  read(id: string, label: string, isCoefficient?: boolean): FittedTerm;
  /** The network was built with this node or parameter. */
  has(id: string): boolean;
}

interface FigureSources {
  model: Model;
  construct: LearningConstruct;
  network: Network;
  learned: LearnedNode | undefined;
  asked: 'raw' | 'perSD';
  /** Coefficients are held on the scale that was not asked for. */
  isOtherScale: boolean;
  answers: EngineAnswers;
}

/** Reads the figures of a node or parameter from where they are known on the scale that was asked for. */
export function figureReader(sources: FigureSources): FigureReader {
  const { model, construct, network, learned, asked, isOtherScale, answers } = sources;
  const coefficients = new Map(learned?.coefficients?.map((each) => [each.id, each]));
  const parameters = new Map(learned?.summary?.parameters?.map((each) => [each.id, each]));
  const nodes = new Set(network.nodes.map(({ id }) => id));

  const learnedFigures = (id: string, isCoefficient: boolean): Partial<FittedTerm> => {
    const onBothScales = coefficients.get(id);
    if (onBothScales) {
      const figures: CoefficientFigures = onBothScales[asked === 'perSD' ? 'standardised' : 'raw'];
      const { mean, sd, median, lo, hi } = figures;
      return { mean, sd, median, lo, hi, scale: asked };
    }
    // A coefficient without an entry for both scales would come in the wrong unit, so the term
    // keeps its id and label but gets no posterior figures.
    if (isCoefficient && isOtherScale) return {};
    const statistics = nodeResult(firstCase(model), network.id, id)?.summaryStatistics;
    const parameter = parameters.get(id);
    // The parameter summary serves only an id that is no node of the network and has no finite
    // mean there. A node without results stays without figures.
    if (!isFiniteNumber(statistics?.mean) && !nodes.has(id) && parameter) {
      const { mean, sd, median, q025: lo, q975: hi } = parameter;
      return { mean, sd, median, lo, hi, scale: 'raw' };
    }
    // Without an interval both bounds stay undefined, and the spread below then leaves out both
    // keys.
    const [lo, hi] = centralInterval(statistics, 0.95) ?? [];
    const scale = markedScale(entryOf(construct.roles, id));
    return {
      ...known({
        mean: statistics?.mean,
        sd: statistics?.standardDeviation,
        median: statistics?.median,
        samplingError: statistics?.particleSamplingError,
      }),
      ...(lo !== undefined && { lo, hi }),
      ...(scale && { scale }),
    };
  };

  const read = (id: string, label: string, isCoefficient = false): FittedTerm => {
    // Terms that are not coefficients keep their classical figures as they come, even when 'perSD'
    // is asked for.
    const classical = classicalFigures(answers.classical, id, isCoefficient && asked === 'perSD');
    return { id, label, ...learnedFigures(id, isCoefficient), ...(classical && { classical }) };
  };
  return { read, has: (id) => nodes.has(id) || parameters.has(id) };
}

/**
 * Keeps only finite numbers, so a key that is present can be shown: { mean: 1.2, sd: null }
 * becomes { mean: 1.2 }.
 */
function known(figures: Record<string, number | null | undefined>): Partial<FittedTerm> {
  return Object.fromEntries(Object.entries(figures).filter(([, value]) => isFiniteNumber(value)));
}

function classicalFigures(
  fit: ClassicalFitRecord | undefined,
  id: string,
  isStandardised: boolean,
): ClassicalFigures | undefined {
  const term = classicalTermOf(fit, id);
  const figures = classicalTermFigures(term);
  if (!isStandardised || !figures) return figures;
  // An estimate on one scale says nothing beside a posterior on the other.
  if (!term?.standardised) return figures.scale === 'raw' ? undefined : figures;
  const { estimate, se, ci95, conditionalSd } = term.standardised;
  // A finite standard error goes first, and conditionalSd is given only in its absence, so the two
  // never appear together.
  return {
    estimate,
    ...(isFiniteNumber(se) && { se }),
    ...(!isFiniteNumber(se) && isFiniteNumber(conditionalSd) && { conditionalSd }),
    ...(ci95 && { lo: ci95[0], hi: ci95[1] }),
    ...(figures.ciMethod && { ciMethod: figures.ciMethod }),
    scale: 'perSD',
  };
}
