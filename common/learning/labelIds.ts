import { entryOf } from '../document/entryOf';
import { safeIdentifiers } from '../document/identifiers';
import type {
  BetaBinomialSpec,
  GlmSpec,
  LearningKind,
  LearningSpec,
  MultinomialSpec,
  MultiResponseSpec,
  MultivariateSpec,
  ReliabilityGrowthSpec,
  SeriesSpec,
} from '../document/learningTypes';
import { correctedTexts, dataOf, withCorrectedTexts } from './correctedTexts';
import { categoryNames, groupIds, groupsIn, splitRows } from './groupIds';
import { withReferencesOf } from './keptReferences';
import { mainFactors, regressionRows } from './regressionRows';
import { newRowLabel, regressionTerms } from './regressionTerms';

/*
 * The nodes of a learned network are called after the groups, levels and columns of its data. Labels that give the same id
 * are numbered in their order, and the next data may have another one. So the `spec` keeps what each label has.
 */

/** Labels of one kind in their order, each with its part of node ids. */
interface Labels {
  role: string;
  ids: [label: string, id: string][];
}

/**
 * The `spec` with the ids of its labels. Those that the network built from `before` has keep theirs, whatever their
 * order is now, and a corrected name counts as the same label. `fromForm`: it says all that was chosen under the names of
 * now, and nothing of before takes its place.
 */
export function withLabelIds<Spec extends LearningSpec>(
  kind: LearningKind,
  spec: Spec,
  before?: LearningSpec,
  { fromForm = false } = {},
): Spec {
  const old = before && labelsOf(kind, before);
  const texts = old && lacksLabels(kind, before, old, spec) ? correctedTexts(before, spec) : undefined;
  const respelled = before && texts && { ...withCorrectedTexts(before, texts), ...dataOf(spec) };
  const read = respelled && !fromForm ? withOrderOf(respelled, withCorrectedTexts(spec, texts!)) : spec;
  const own = before && kind === 'glm' ? withReferencesOf(respelled ?? before, read) : read;
  const given = labelsOf(kind, own);
  const names = respelled && labelsOf(kind, respelled);
  const known = old ? knownIds(before.labelIds, old, names, given) : own.labelIds;
  const kept = labelsOf(kind, own, known);
  const labelIds = { ...known };
  for (const { role, ids } of kept) labelIds[role] = { ...labelIds[role], ...Object.fromEntries(ids) };
  if (!Object.keys(labelIds).length) return own;
  return withInputsRenamed({ ...own, labelIds }, given, kept);
}

/** Grades keep their order, and categories their prior counts, which data with new names could not tell. */
function withOrderOf<Spec extends LearningSpec>(
  { categories, unplaced, alpha }: LearningSpec,
  spec: Spec,
): Spec {
  return categories ? { ...spec, categories, unplaced, ...(alpha !== undefined && { alpha }) } : spec;
}

/** Large data are only compared when there may be corrected names among them. */
function lacksLabels(kind: LearningKind, before: LearningSpec, old: Labels[], now: LearningSpec): boolean {
  const present = new Set(labelsOf(kind, now).flatMap(({ ids }) => ids.map(([label]) => label)));
  const grades = new Set(now.categories);
  return (
    !!before.outcomeStates ||
    !!before.categories?.some((category) => !grades.has(category)) ||
    old.some(({ ids }) => ids.some(([label]) => !present.has(label)))
  );
}

/** What labels are called in the network; `names` are those of `old` as they are written now, where some were corrected. */
function knownIds(
  before: LearningSpec['labelIds'],
  old: Labels[],
  names: Labels[] | undefined,
  now: Labels[],
): NonNullable<LearningSpec['labelIds']> {
  const known = { ...before };
  old.forEach(({ role, ids }, r) => {
    const present = now.find((each) => each.role === role)?.ids ?? [];
    const nameNow = sameLabel(ids, present);
    const taken = new Set(ids.map(([, id]) => id));
    // One that has gone keeps its id as well: what still names it must not speak of another label.
    const gone = Object.entries(entryOf(known, role) ?? {}).filter(([, id]) => !taken.has(id));
    const own = ids.map(([label, id], i) => [names ? names[r].ids[i][0] : nameNow(label), id]);
    known[role] = Object.fromEntries([...gone, ...own]);
  });
  return known;
}

/** Other letter case and other blanks make no other label, unless both forms occur. */
function sameLabel(before: Labels['ids'], now: Labels['ids']): (label: string) => string {
  const plain = (label: string) => label.toLowerCase().replace(/\s+/g, '');
  const [known, present] = [before, now].map((ids) => new Map(ids));
  const fresh = new Map(now.flatMap(([label]) => (known.has(label) ? [] : [[plain(label), label]])));
  return (label) => (present.has(label) ? label : (fresh.get(plain(label)) ?? label));
}

/** What was typed for the new case is kept by the ids of its nodes. */
function withInputsRenamed<Spec extends LearningSpec>(spec: Spec, given: Labels[], kept: Labels[]): Spec {
  const renames = new Map(
    given.flatMap(({ role, ids }, r) =>
      role === 'node' || role === 'covariate'
        ? ids.flatMap(([, id], i) => (id === kept[r].ids[i][1] ? [] : [[id, kept[r].ids[i][1]] as const]))
        : [],
    ),
  );
  if (!renames.size) return spec;
  const idNow = (id: string) =>
    renames.get(id) ?? id.replace(/^.+(?=_(?:pred|at_\d+)$)/, (stem) => renames.get(stem) ?? stem);
  const renamed = <Value>(map: Record<string, Value> | undefined) =>
    map && Object.fromEntries(Object.entries(map).map(([id, value]) => [idNow(id), value]));
  const { predict, futureInputs } = spec as LearningSpec as Partial<GlmSpec> &
    Pick<SeriesSpec, 'futureInputs'>;
  return {
    ...spec,
    ...(futureInputs && { futureInputs: renamed(futureInputs) }),
    ...(predict && {
      predict: {
        ...predict,
        inputs: renamed(predict.inputs),
        levelProbabilities: renamed(predict.levelProbabilities),
        levelLabels: renamed(predict.levelLabels),
      },
    }),
  };
}

type Known = LearningSpec['labelIds'];

function labelsOf(kind: LearningKind, spec: LearningSpec, known = spec.labelIds): Labels[] {
  // Nothing for a kind of a newer version.
  return LABELS[kind]?.(spec as never, known) ?? [];
}

const LABELS: Record<LearningKind, (spec: never, known: Known) => Labels[]> = {
  betaBinomial(spec: BetaBinomialSpec, known) {
    if (!spec.splitBy?.length || !spec.rows) return groups(spec, known);
    const populations = splitRows(spec);
    const population = labels('population', [...populations.keys()], known, groupIds);
    return [
      population,
      ...[...populations.values()].flatMap((rows, i) =>
        groups({ ...spec, rows }, known, groupsIn(population.ids[i][1])),
      ),
    ];
  },
  normal: groups,
  eventRate: groups,
  lifetime: groups,
  distributionFit: groups,
  reliabilityGrowth: ({ systems }: ReliabilityGrowthSpec, known) =>
    groups({ rows: systems, pooling: 'perGroup' }, known),
  multinomial: (spec: MultinomialSpec, known) => [columns('category', categoryNames(spec), known)],
  glm: regression,
  timeSeries: ({ variables, covariates }: SeriesSpec, known) => [
    columns('variable', variables, known),
    columns('covariate', covariates, known),
  ],
  multivariateNormal: ({ variables }: MultivariateSpec, known) => [columns('variable', variables, known)],
  factorModel: ({ variables }: MultivariateSpec, known) => [columns('variable', variables, known)],
  multiResponse: ({ outcomes, covariates }: MultiResponseSpec, known) => [
    columns('outcome', outcomes, known),
    columns('covariate', covariates, known),
  ],
};

function labels(role: string, names: string[], known: Known, idsOf: typeof groupIds): Labels {
  const ids = idsOf(names, entryOf(known, role));
  return { role, ids: names.map((name, i) => [name, ids[i]]) };
}

function columns(role: string, names: readonly string[] = [], known: Known): Labels {
  return labels(role, names.map(String), known, safeIdentifiers);
}

interface Grouped {
  rows?: readonly { group?: unknown }[];
  pooling?: LearningSpec['pooling'];
  withinVar?: string;
}

/** Only where groups have parameters of their own are nodes called after them. */
function groups({ rows = [], pooling, withinVar }: Grouped, known: Known, role = 'group'): Labels[] {
  if (pooling !== 'perGroup' && withinVar !== 'perGroup') return [];
  const names = [...new Set(rows.map(({ group }) => String(group ?? '').trim()))];
  return [labels(role, names, known, groupIds)];
}

function regression(spec: GlmSpec, known: Known): Labels[] {
  // The rows, which may be many, are only read for the labels in them.
  const hasLabels = !!spec.factors?.length || /^categorical$/i.test(spec.family ?? '');
  const rows = regressionRows(hasLabels ? spec : { ...spec, rows: [] });
  const { terms, references, spreads, equations, inputs } = regressionTerms(
    { ...spec, labelIds: known },
    rows,
  );
  const factors = mainFactors(spec).map(({ name }) => name);
  return [
    {
      role: 'term',
      ids: [...terms, ...references].flatMap(({ kind, name, id }) =>
        kind === 'intercept' ? [] : [[name, id] as [string, string]],
      ),
    },
    {
      role: 'node',
      ids: [
        ...spreads.map(({ name, id }): [string, string] => [name, id]),
        ...equations.flatMap(({ category, suffix }): [string, string][] =>
          category === undefined ? [] : [[category, suffix]],
        ),
        ...[...(spec.covariates ?? []), ...factors].map((name, i): [string, string] => [
          newRowLabel(name),
          [...inputs.covariates, ...inputs.factors][i],
        ]),
      ],
    },
  ];
}
