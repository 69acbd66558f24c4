import type { CasePrediction, LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { rowsByGroup } from '../../../common/learning/dataFigures';
import { withDefaultPriors, withTypedPriors } from '../../../common/learning/defaultPriors';
import { groupIds, hasSeveralGroups, NEW_GROUP } from '../../../common/learning/groupIds';
import type { Alternative } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { type CaseGroup, caseGroup, noteGone, UNKNOWN } from '../caseGroup';
import type { NetworkWriter } from '../networkWriter';

export interface RowGroup<Row> {
  /** As people wrote it; "" for rows without one. */
  name: string;
  /** For node ids: letters and digits alone. */
  id: string;
  rows: Row[];
}

/** The rows by group, in order of first appearance. Refuses data without rows. */
export function groupsOf<Row extends { group?: unknown }>({
  rows,
  labelIds,
}: Pick<LearningSpec, 'labelIds'> & { rows?: readonly Row[] }): RowGroup<Row>[] {
  if (!rows?.length) throw new Refusal('There are no data to learn from yet: add at least one row.');
  const groups = rowsByGroup(rows);
  const ids = groupIds([...groups.keys()], labelIds?.group);
  return [...groups].map(([name, own], i) => ({ name, id: ids[i], rows: own }));
}

/** "p" for one parameter, "p (Site A)" for that of a group. */
export function groupLabel(name: string, group: string): string {
  return group ? `${name} (${group})` : name;
}

/**
 * The parameter that a prediction reads. With one parameter for all that is it; else a group is chosen by a labelled
 * node, the last state standing for a new one.
 */
export function predictedParameter(
  network: NetworkWriter,
  predict: CasePrediction,
  groups: readonly { name: string }[],
  parameters: {
    /** Its name for people. */
    name: string;
    id: string;
    /** One node for all groups, or one for each and one for a new group. */
    nodes: string[];
    fresh?: string;
  }[],
): string[] {
  if (!parameters.some(({ fresh }) => fresh)) return parameters.map(({ nodes }) => nodes[0]);
  if (!groups.some(({ name }) => name)) return parameters.map(({ nodes, fresh }) => fresh ?? nodes[0]);
  const chosen = groupOfCase(predict, groups);
  const { states, shares, gone } = chosen;
  noteGone(network, 'group', chosen);
  const choice = network.labelled(
    {
      id: network.id('group_pred'),
      name: 'Group (new case)',
      description: 'The group that the prediction is for.',
    },
    states,
    shares,
    { role: 'input' },
  );
  return parameters.map(({ id, name, nodes, fresh }) =>
    fresh
      ? network.chosen(
          { id: network.id(`${id}_pred`), name: `${name} (new case)` },
          choice,
          gone.length ? states.map(() => UNKNOWN) : [...nodes, fresh],
          {
            role: 'switch',
            working: true,
          },
        )
      : nodes[0],
  );
}

function groupOfCase(predict: CasePrediction, groups: readonly { name: string }[]): CaseGroup {
  const names = groups.map(({ name }) => name || 'all');
  return caseGroup(names, NEW_GROUP, {
    label: predict.group?.trim(),
    shares: predict.levelProbabilities?.group_pred,
    labels: predict.levelLabels?.group_pred,
  });
}

/** Whether one parameter serves all groups. */
export function isShared({ pooling }: Pick<LearningSpec, 'pooling'>): boolean {
  return pooling !== 'perGroup';
}

/** A population is learned over the groups' parameters. */
export function isLearned({ priorTreatment }: LearningSpec): boolean {
  return priorTreatment === 'learned';
}

const POOLINGS = [
  {
    id: 'pooled',
    label: 'Pooled',
    description: 'All groups share one parameter.',
    pooling: 'shared',
    priorTreatment: 'fixed',
  },
  {
    id: 'separate',
    label: 'Separate',
    description: 'Each group has a parameter of its own and tells nothing about the others.',
    pooling: 'perGroup',
    priorTreatment: 'fixed',
  },
  {
    id: 'hierarchical',
    label: 'Hierarchical',
    description: 'Each group has a parameter of its own, drawn from a population that is learned too.',
    pooling: 'perGroup',
    priorTreatment: 'learned',
  },
] as const;

/** Pooled, separate and hierarchical forms, from two groups on. `adapted`: changes what a form has otherwise. */
export function poolingAlternatives<Spec extends LearningSpec>(
  kind: LearningKind,
  spec: Spec,
  adapted: (spec: Spec) => Spec = (other) => other,
): Alternative[] {
  if (!hasSeveralGroups(spec.rows as { group?: unknown }[] | undefined)) return [];
  const typed = withTypedPriors(kind, spec);
  return POOLINGS.map(({ id, label, description, pooling, priorTreatment }) => {
    const current =
      (spec.pooling ?? 'shared') === pooling && (spec.priorTreatment ?? 'fixed') === priorTreatment;
    const own = current ? spec : withDefaultPriors(kind, adapted({ ...typed, pooling, priorTreatment }));
    return { id, type: 'pooling', label, description, spec: own, ...(current && { current }) };
  });
}

/** A finite number, or a refusal that says what is wrong with the row. */
export function finite(value: unknown, words: string): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  if (typeof number === 'number' && Number.isFinite(number)) return number;
  throw new Refusal(`${words} must be a number.`);
}

export function positive(value: unknown, words: string): number {
  const number = finite(value, words);
  if (number > 0) return number;
  throw new Refusal(`${words} must be above 0.`);
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}

/**
 * The ids of the parameters that a classical fit names: one for all groups, or one for each, and how much of the data is
 * theirs. `sizeOf`: how many cases a row stands for.
 */
export function fittedIds<Row extends { group?: unknown }>(
  spec: Pick<LearningSpec, 'pooling' | 'labelIds'> & { rows?: readonly Row[] },
  id: string,
  sizeOf: (row: Row) => number = () => 1,
): { groups: string[]; chances: number[]; ids: string[] } {
  const groups = groupsOf(spec);
  if (isShared(spec)) return { groups: [], chances: [], ids: [id] };
  const sizes = groups.map(({ rows }) => sum(rows.map(sizeOf)));
  return {
    groups: groups.map(({ name }) => name || 'all'),
    chances: sizes.map((size) => size / sum(sizes)),
    ids: groups.map((group) => `${id}_${group.id}`),
  };
}

export function leftOutNote(rows: number): string {
  return rows === 1
    ? '1 row has a blank and is left out.'
    : `${rows.toLocaleString('en')} rows have a blank and are left out.`;
}

/** Of a classical fit: how many rows it rests on, and why there are more in the data. */
export function usedRows({ rows, leftOut }: { rows: ArrayLike<unknown>; leftOut: number }) {
  return { nUsed: rows.length, ...(leftOut && { rowsLeftOut: leftOut, rowsLeftOutWhy: 'a blank' }) };
}
