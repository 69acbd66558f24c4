/*
 * Learns the shares of two or more named categories from their counts: as a network of nodes, in
 * closed form and by maximum likelihood. The methods that compute take their input from dataOf,
 * which refuses bad input and gives arrays in which position i is the same category throughout.
 * build splits the total into a chain of binomial counts. closedLaws depends on the node ids of
 * that chain and layoutTerm on its order, so a change to one needs a look at the others.
 */
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { MultinomialSpec } from '../../../common/document/learningTypes';
import type { ExactForm } from '../../../common/document/resultTypes';
import { betaQuantile } from '../../../common/laws/inverseFunctions';
import { logChoose } from '../../../common/laws/specialFunctions';
import { categoryNames } from '../../../common/learning/groupIds';
import type { Alternative, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import type { KindRules } from './kindRules';
import { finite, positive, sum } from './rowGroups';

type Spec = MultinomialSpec;

/**
 * Shares of categories with a Dirichlet prior, category by category: each takes its part of what those before it left,
 * and these parts are independent Beta laws.
 */
export const multinomial: KindRules<Spec> = {
  build(spec, network) {
    const { categories, codes, alpha, counts } = dataOf(spec);
    const total = sum(counts);
    const equal = spec.shares === 'equal';
    const ids = codes.map((code) => network.id(`p_${code}`));
    // The last category gets no part, since it takes whatever remains. With equal shares a part is
    // 1 / (categories still open): for three categories 1/3 and then 1/2, which leaves shares of
    // 1/3, 2/3 · 1/2 = 1/3 and again 1/3.
    const parts = categories
      .slice(0, -1)
      .map((category, i) =>
        network.numeric(
          { id: network.id(`q_${codes[i]}`), name: `Part of the rest: ${category}` },
          equal
            ? `Arithmetic(1 / ${categories.length - i})`
            : `Beta(${alpha[i]}, ${sum(alpha.slice(i + 1))}, 0, 1)`,
          { role: 'transform', working: true },
        ),
      );
    categories.forEach((category, i) => {
      // For the last category parts[i] is undefined, so its share is just the product of the
      // remainders. That makes the shares add up to 1 without a further constraint.
      const before = parts.slice(0, i).map((part) => `(1 - ${part})`);
      network.numeric(
        { id: ids[i], name: `Share of ${category}` },
        `Arithmetic(${[...before, ...(parts[i] ? [parts[i]] : [])].join(' * ')})`,
        { role: 'transform' },
      );
    });
    // Observations that no category has taken yet. Counts 2, 1, 1 become 2 out of Binomial(4, q)
    // and 1 out of Binomial(2, q); the last count then follows and needs no node.
    let left = total;
    if (spec.counts && total > 0) {
      parts.forEach((part, i) => {
        const id = codes[i];
        if (spec.compact === false) {
          // Rows taken by earlier categories get no further node, and the ids carry on the
          // numbering: with counts 2, 1, 1 the second category starts at y_3, from 4 − 2 + 1.
          for (let row = 1; row <= left; row++) {
            // Which observation is meant makes no difference, so those of each category come one after another.
            const text = {
              id: network.id(`y_${total - left + row}_${id}`),
              name: `${row}: ${categories[i]}`,
            };
            network.data(text, `Binomial(1, ${part})`, Number(row <= counts[i]), 'IntegerInterval');
          }
        } else {
          const text = { id: network.id(`x_${id}`), name: `Count of ${categories[i]}` };
          network.data(text, `Binomial(${left}, ${part})`, counts[i], 'IntegerInterval');
        }
        left -= counts[i];
      });
    }
    if (!spec.predict) return;
    // The first category is the reference of the logit, so just the log ratios of the others to it
    // are passed on.
    const [first, ...others] = ids;
    network.states(
      { id: network.id('category_pred'), name: 'Category (new case)' },
      'Labelled',
      categories,
      `MultinomialLogit(${others.map((id) => `ln(${id} / ${first})`).join(', ')})`,
      { role: 'prediction' },
    );
  },

  priors(spec) {
    const prior =
      spec.shares === 'equal'
        ? `all shares are 1/${spec.categories?.length}`
        : `p ~ Dirichlet(${spec.alpha?.join(', ') ?? ''})`;
    return { model: ['x ~ Multinomial(n, p)', prior], slots: [] };
  },

  checks: () => [],

  data: ({ categories, counts }) => [categories, counts],

  layoutTerm(spec) {
    const { counts } = dataOf(spec);
    // Separate rows of 0 or 1 have binomial coefficients of 1, so nothing has to be taken off.
    if (spec.compact === false || !spec.counts) return 0;
    // Follows the binomial chain of build to get the logarithm of the number of row orders with
    // these counts, then negates it. For 2, 1, 1 it is ln 6 + ln 2 = ln 12, the same as ln(4! /
    // (2! 1! 1!)).
    let left = sum(counts);
    return -sum(
      counts.slice(0, -1).map((count) => {
        const term = logChoose(left, count);
        left -= count;
        return term;
      }),
    );
  },

  closedLaws(spec, found) {
    const { codes, alpha, counts } = dataOf(spec);
    const next = (shares: number[]): [string, ExactForm] => [
      'category_pred',
      { kind: 'pmf', values: [...shares.keys()], probs: shares },
    ];
    // Fixed shares learn nothing from the counts, so the new case is the one node that gets a law.
    if (spec.shares === 'equal') return new Map([next(codes.map(() => 1 / codes.length))]);
    if (spec.counts && sum(counts) && spec.compact !== false) {
      const last = counts.length - 1;
      // Takes the counts from the x_ nodes instead of the spec. Overwriting them here changes
      // nothing elsewhere, as dataOf builds a new array at each call.
      counts.forEach((_, i) => {
        if (i < last) counts[i] = found(`x_${codes[i]}`) ?? Number.NaN;
      });
      // A count that was not found is NaN by now and makes this remainder NaN too. NaN fails the
      // comparison below just as a negative remainder does, and either way no closed laws are
      // given.
      counts[last] = sum(spec.counts) - sum(counts.slice(0, last));
      if (!counts.every((count) => count >= 0)) return new Map();
    }
    // With alphas 1, 1, 1 and counts 2, 1, 1 this is 7: the new case has chances 3/7, 2/7 and 2/7,
    // and the first share is Beta(3, 4).
    const all = sum(alpha) + sum(counts);
    return new Map([
      next(alpha.map((own, i) => (own + counts[i]) / all)),
      ...codes.map((code, i): [string, ExactForm] => {
        const own = alpha[i] + counts[i];
        return [
          `p_${code}`,
          { kind: 'mixture', components: [{ family: 'Beta', params: [own, all - own, 0, 1], weight: 1 }] },
        ];
      }),
    ]);
  },

  classical(spec) {
    const { codes, counts } = dataOf(spec);
    const n = sum(counts);
    if (!n) throw new Refusal('There are no counts yet.');
    const terms = codes.map((code, i): ClassicalTerm => {
      const id = `p_${code}`;
      const [x, estimate] = [counts[i], counts[i] / n];
      // With x = 0 or x = n one beta quantile would need a parameter of 0, so that limit is set to
      // 0 or 1 directly. The standard error is 0 in both cases, but the interval still has a
      // width.
      return {
        id,
        node: id,
        estimate,
        se: Math.sqrt((estimate * (1 - estimate)) / n),
        ci95: [
          x === 0 ? 0 : betaQuantile(x, n - x + 1, 0.025),
          x === n ? 1 : betaQuantile(x + 1, n - x, 0.975),
        ],
        ciMethod: 'Clopper–Pearson',
      };
    });
    return { method: 'maximum likelihood', failures: [], terms };
  },

  fittedLaws(spec, estimate) {
    const { categories, codes } = dataOf(spec);
    const shareOf = (i: number) =>
      spec.shares === 'equal' ? 1 / categories.length : estimate(`p_${codes[i]}`);
    const shares = categories.map((category, i) => [category, shareOf(i)]);
    return [
      {
        id: 'category',
        name: 'Category',
        groups: [],
        chances: [],
        laws: [],
        shares: Object.fromEntries(shares),
      },
    ];
  },

  alternatives: (spec): Alternative[] => [
    {
      id: 'own',
      type: 'pooling',
      label: 'Learned shares',
      description: 'Each category has a share of its own.',
      spec: { ...spec, shares: undefined },
      ...(spec.shares !== 'equal' && { current: true }),
    },
    {
      id: 'shares',
      type: 'pooling',
      label: 'Equal shares',
      description: 'All categories are equally likely.',
      spec: { ...spec, shares: 'equal' },
      ...(spec.shares === 'equal' && { current: true }),
    },
  ],
};

/**
 * A missing count becomes 0 and a missing alpha 1, so a spec without alphas has a prior that is
 * flat over all possible shares.
 */
function dataOf(spec: Spec) {
  const categories = categoryNames(spec);
  if (categories.length < 2) throw new Refusal('Proportions need at least two categories.');
  // fittedLaws uses the names as object keys, where a repeated name would silently replace a
  // share.
  if (new Set(categories).size < categories.length) throw new Refusal('Two categories have the same name.');
  const counts = categories.map((category, i) => {
    const count = finite(spec.counts?.[i] ?? 0, `The count of “${category}”`);
    if (!(Number.isInteger(count) && count >= 0))
      throw new Refusal(`The count of “${category}” must be a whole number, 0 or more.`);
    return count;
  });
  const alpha = categories.map((category, i) =>
    positive(spec.alpha?.[i] ?? 1, `The prior count of “${category}”`),
  );
  return { categories, codes: safeIdentifiers(categories, spec.labelIds?.category), alpha, counts };
}
