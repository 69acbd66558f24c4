/*
 * Computes Bayes factors that set the structure a network assumes against a simpler one: related
 * against independent variables, free against equal shares, or separate groups against one common
 * value. Each branch subtracts the log evidence of the simpler form from that of the richer one,
 * so a positive logBf speaks for the richer. For groups this needs a constant prior and a
 * conjugate pair of prior and data; failing that, the answer says that no closed form is
 * available.
 */
import type { LearningConstruct, MultinomialSpec } from '../../../common/document/learningTypes';
import { evaluateFormula } from '../../../common/expressions/evaluateFormula';
import { logBeta, logGamma } from '../../../common/laws/specialFunctions';
import type { GroupData } from '../../../common/routes/analysisRouteTypes';
import type { StructureFactor } from '../../../common/routes/hypothesisRouteTypes';
import type { ModelNode } from '../../document/networkModel';
import { kindRules } from '../../learning/kinds/kindTable';
import { isLearned, isShared } from '../../learning/kinds/rowGroups';
import { randomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import { groupDataOf } from './groupData';

/** Nothing for kinds that have no simpler form of this sort. `parameter`: one of those that the groups have. */
export async function structureFactor(
  construct: LearningConstruct,
  parameter: ModelNode | undefined,
  stop: Stop,
): Promise<StructureFactor | undefined> {
  const { kind, spec } = construct;
  if (kind === 'multinomial') return sharesFactor(spec as MultinomialSpec);
  if (kind === 'multivariateNormal') {
    const { posterior } = await kindRules(kind);
    const asked = { random: randomStream({ seed: 0 }), stop, found: new Map(), inputs: new Map() };
    // The same spec is evaluated twice and differs only in `independent`, so that flag alone makes
    // the difference.
    const evidence = (independent: boolean) => posterior!({ ...spec, independent }, asked)!.logEvidence!;
    return { question: 'related', available: true, ...factor(evidence(false) - evidence(true)) };
  }
  const groups = groupDataOf(construct);
  if (!groups || groups.length < 2) return undefined;
  // A learned population has no constant prior, so the law stays undefined and the answer below is
  // that no closed form is available.
  const law = isLearned(spec) ? undefined : constantLaw(parameter);
  const data = groups.map((group) => group.data);
  const separate = law && data.map((each) => logEvidence([each], law));
  const pooled = law && logEvidence(data, law);
  if (pooled === undefined || separate!.some((each) => each === undefined))
    return {
      question: 'groups',
      available: false,
      why: 'There is no closed form of this Bayes factor for the network. Model comparison finds it from both networks.',
      // One value for every group is what a pooled network has already.
      ...(!isShared(spec) && { compareWith: 'pooling' as const }),
    };
  // Separate groups each have a value of their own, so their evidences multiply and the logs add
  // up; pooled data share a single value.
  const logBf = (separate as number[]).reduce((sum, each) => sum + each, 0) - pooled;
  const prior = `${law!.name}(${law!.numbers.map((number) => Number(number.toPrecision(4))).join(', ')})`;
  return { question: 'groups', available: true, prior, ...factor(logBf) };
}

function factor(logBf: number) {
  // Exp overflows to Infinity near 710 and sinks to 0 far below -700; the clamp keeps bf finite
  // and positive, while logBf stays exact.
  return { logBf, bf: Math.exp(Math.min(700, Math.max(-700, logBf))) };
}

function sharesFactor({ alpha, counts = [] }: MultinomialSpec): StructureFactor | undefined {
  const total = counts.reduce((sum, count) => sum + count, 0);
  // Also catches empty counts and a NaN total, which a test for `total <= 0` would let through.
  if (!(total > 0)) return undefined;
  const logNorm = (values: number[]) =>
    values.reduce((sum, value) => sum + logGamma(value), 0) - logGamma(values.reduce((a, b) => a + b, 0));
  const weights = counts.map((_, i) => alpha?.[i] ?? 1);
  // The multinomial coefficient is the same under both forms and is left out. With counts 3 and 1
  // and weights 1 and 1, free is log(3!·1!/5!) = log 0.05; adding 4·log 2 gives log 0.8, slightly
  // for equal shares.
  const free = logNorm(weights.map((weight, i) => weight + counts[i])) - logNorm(weights);
  return {
    question: 'shares',
    against: 'equal shares',
    available: true,
    prior: `Dirichlet(${weights.join(', ')})`,
    ...factor(free + total * Math.log(counts.length)),
  };
}

interface ConstantLaw {
  name: string;
  numbers: number[];
}

function constantLaw(node: ModelNode | undefined): ConstantLaw | undefined {
  const expression = node?.table.kind === 'expressions' ? node.table.expressions[0] : undefined;
  // With parents the prior would change from case to case, so only a law without them qualifies.
  if (expression?.kind !== 'law' || node!.parents.length) return undefined;
  const numbers = expression.parameters.map((formula) => Number(evaluateFormula(formula)));
  return numbers.every(Number.isFinite) ? { name: expression.law.name, numbers } : undefined;
}

/** How probable data of one common value are under its prior, but for terms that don't depend on what is common. */
function logEvidence(data: GroupData[], { name, numbers: [a, b] }: ConstantLaw): number | undefined {
  // Groups of mixed types give undefined, as one formula must fit them all.
  const every = <Type extends GroupData['type']>(type: Type) =>
    data.every((each) => each.type === type) ? (data as Extract<GroupData, { type: Type }>[]) : undefined;
  const total = (values: number[]) => values.reduce((sum, value) => sum + value, 0);
  const proportions = name === 'Beta' && every('proportion');
  if (proportions) {
    const [n, x] = [total(proportions.map((each) => each.n)), total(proportions.map((each) => each.x))];
    // Binomial coefficients are dropped, since they cancel between separate and pooled. Under
    // Beta(1, 1), 7 of 10 gives B(8, 4)/B(1, 1) = 1/1320.
    return logBeta(a + x, b + n - x) - logBeta(a, b);
  }
  const rates = name === 'Gamma' && every('rate');
  if (rates) {
    const events = total(rates.map((each) => each.events));
    const exposure = total(rates.map((each) => each.exposure));
    // The second number of the Gamma prior is a scale, hence 1 / b as the rate to which exposure
    // is added.
    return logGamma(a + events) - logGamma(a) - a * Math.log(b) - (a + events) * Math.log(1 / b + exposure);
  }
  const estimates = name === 'Normal' && every('estimate');
  if (!estimates) return undefined;
  // One after another, each foretold from those before it.
  let [mean, variance, sum] = [a, b, 0];
  // The second number of the Normal prior is used as a variance. From mean 0 and variance 4, an
  // estimate of 2 with se 1 has spread 5 and leads to mean 1.6 and variance 0.8. The score must
  // come before the update, and the mean before the variance, as each uses the old values.
  for (const { estimate, se } of estimates) {
    const spread = variance + se ** 2;
    sum -= 0.5 * (Math.log(2 * Math.PI * spread) + (estimate - mean) ** 2 / spread);
    mean += (variance / spread) * (estimate - mean);
    variance *= se ** 2 / spread;
  }
  return sum;
}
