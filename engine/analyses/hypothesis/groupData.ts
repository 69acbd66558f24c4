/*
 * Condenses the rows a network was learned from into one labelled data set per group, in the form
 * the classical tests take. Rows are first divided into populations, then into groups, and the
 * reader for the network's kind sums, pools or lists what each group holds.
 */
import type {
  BetaBinomialSpec,
  DistributionFitSpec,
  EventRateSpec,
  LearningConstruct,
  LifetimeSpec,
  NormalSpec,
} from '../../../common/document/learningTypes';
import { splitRows } from '../../../common/learning/groupIds';
import type { GroupData } from '../../../common/routes/analysisRouteTypes';
import { groupsOf, sum } from '../../learning/kinds/rowGroups';
import type { TestedGroup } from './classicalSignificance';

/** The data that a network was learned from, group by group; nothing for kinds without groups. */
export function groupDataOf({
  kind,
  spec,
}: Pick<LearningConstruct, 'kind' | 'spec'>): TestedGroup[] | undefined {
  const read = READERS[kind];
  // Undefined tells `constructTests` to look for another kind of test.
  if (!read || !Array.isArray(spec.rows)) return undefined;
  const { rows: all, splitBy } = spec as BetaBinomialSpec;
  // The groups of a population that is split stand apart in each part.
  const populations = splitBy?.length ? splitRows({ rows: all, splitBy }) : new Map([['', all]]);
  // Empty names drop out of the label: "mild" and "A" give "mild, A", and with neither it is
  // "all".
  return [...populations].flatMap(([population, own]) =>
    groupsOf({ rows: own }).map(({ name, rows }) => ({
      label: [population, name].filter(Boolean).join(', ') || 'all',
      data: read(rows as never, spec),
    })),
  );
}

type Rows<Spec extends { rows: unknown[] }> = Spec['rows'];

const READERS: Partial<
  Record<LearningConstruct['kind'], (rows: never, spec: LearningConstruct['spec']) => GroupData>
> = {
  betaBinomial: (rows: Rows<BetaBinomialSpec>) => ({
    type: 'proportion',
    n: sum(rows.map(({ n }) => Number(n))),
    x: sum(rows.map(({ x }) => Number(x))),
  }),
  eventRate: (rows: Rows<EventRateSpec>) => ({
    type: 'rate',
    events: sum(rows.map(({ events }) => Number(events))),
    exposure: sum(rows.map(({ exposure }) => Number(exposure))),
  }),
  normal(rows: Rows<NormalSpec>, spec) {
    if (spec.withinVar !== 'known')
      return { type: 'values', values: rows.flatMap(({ values = [] }) => values) };
    // Precise estimates weigh more: 1 ± 0.3 and 2 ± 0.4 have weights 11.11 and 6.25, which pool to
    // 1.36 ± 0.24.
    const weights = rows.map(({ se }) => 1 / se ** 2);
    const all = sum(weights);
    return {
      type: 'estimate',
      estimate: sum(rows.map(({ estimate }, i) => weights[i] * estimate)) / all,
      se: 1 / Math.sqrt(all),
    };
  },
  distributionFit: (rows: Rows<DistributionFitSpec>) => ({
    type: 'values',
    values: rows.map(({ value }) => Number(value)).filter(Number.isFinite),
  }),
  // A unit that survived is kept with its time, but as not failed.
  lifetime: (rows: Rows<LifetimeSpec>) => ({
    type: 'lifetimes',
    time: rows.map(({ time }) => Number(time)),
    failed: rows.map(({ survived }) => !survived),
  }),
};
