import type { CausalReference } from '../../common/routes/analysisRouteTypes';
import { settingsOf } from '../analyses/calculatedCase';
import { record, records } from '../document/foreignRecords';
import type { RouteContext } from '../routes/routeContext';
import { Refusal } from '../work/refusal';
import { eventShare, type LawRecord, lawRecord, numbersOf, type OutcomeLaw } from './outcomeLaw';
import {
  type CausalRequest,
  type CausalSettings,
  type NodeSetting,
  overridden,
  readQuestion,
} from './question';
import { worldsOf } from './worlds';

interface World {
  interventions: NodeSetting[];
}

export interface EffectsSettings extends CausalSettings {
  /** Two worlds to compare … */
  worldA: World;
  worldB: World;
  /** … or any number of them, told one by one. */
  policies: World[];
}

/** A figure of the outcome in two worlds. */
export interface Contrast {
  name: 'ace' | 'quantileShift' | 'spreadSD' | 'spreadIQR' | 'exceedanceShift';
  /** The percentile in per cent, or the number that is exceeded. */
  level?: number;
  /** B − A. */
  value: number;
  worldA: number;
  worldB: number;
}

export interface EffectsReport {
  contrasts?: Contrast[];
  outcomeLaws?: { policyIndex: number; result: LawRecord }[];
  /** Observed nodes that are set in some world. */
  overridden: CausalReference[];
}

/** What interventions change in an outcome. */
export async function effectsReport(
  request: CausalRequest<EffectsSettings>,
  context: RouteContext,
): Promise<EffectsReport> {
  const question = await readQuestion(request, context.documents);
  const { outcome, policies, worldA, worldB } = settingsOf<EffectsSettings>(request);
  const node = question.nodeOf(outcome, 'outcome');
  const given = policies ? records(policies) : [record(worldA), record(worldB)];
  if (!given.length) throw new Refusal('Name at least one policy.');
  const forced = given.map(({ interventions }) => question.forced(interventions));
  const worlds = worldsOf(question, node, forced, context);
  const laws: OutcomeLaw[] = [];
  for (const each of forced) laws.push(await worlds.law(each));
  const set = overridden(question, forced);
  if (!policies) return { contrasts: contrastsOf(laws[0], laws[1]), overridden: set };
  return {
    outcomeLaws: laws.map((law, policyIndex) => ({ policyIndex, result: lawRecord(law) })),
    overridden: set,
  };
}

const LEVELS = [10, 25, 50, 75, 90];

export function contrastsOf(a: OutcomeLaw, b: OutcomeLaw): Contrast[] {
  const contrast = (name: Contrast['name'], worldA: number, worldB: number, level?: number): Contrast => ({
    name,
    ...(level !== undefined && { level }),
    value: worldB - worldA,
    worldA,
    worldB,
  });
  const [first, second] = [numbersOf(a), numbersOf(b)];
  if (!first || !second) return [contrast('ace', eventShare(a), eventShare(b))];
  const range = ({ quantile }: typeof first) => quantile(0.75) - quantile(0.25);
  const median = first.quantile(0.5);
  return [
    contrast('ace', first.mean, second.mean),
    ...LEVELS.map((level) =>
      contrast('quantileShift', first.quantile(level / 100), second.quantile(level / 100), level),
    ),
    contrast('spreadSD', Math.sqrt(first.variance), Math.sqrt(second.variance)),
    contrast('spreadIQR', range(first), range(second)),
    contrast('exceedanceShift', 1 - first.cdf(median), 1 - second.cdf(median), median),
  ];
}
