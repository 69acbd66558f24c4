/*
 * Learns the parameters of a model whose many values sit in one node, by drawing from its network.
 * `heldPosterior` lets the kind's own `build` write that network, reads it back as a model with
 * its findings, and divides the sampling into blocks. Each block is solved around its mode if
 * possible and otherwise led to the data in steps. The work up to the blocks is done once; each
 * call of `draw` then joins the draws of all blocks.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { calculationGroup } from '../../document/calculationGroup';
import { readCase } from '../../document/findings';
import { readModel } from '../../document/readModel';
import { planOf } from '../../particles/particlePlan';
import { type Sampling, samplingOf, valuesOf } from '../../particles/sampling';
import type { Step } from '../../particles/steps';
import { temper } from '../../particles/temper';
import type { Stop } from '../../work/stop';
import { dataToken } from '../dataTokens';
import { mergedData } from '../mergedData';
import { networkWriter } from '../networkWriter';
import { type SolvedPart, solvedPart } from '../solvedPart';
import type { KindPosterior, KindRules } from './kindRules';

export function heldToken(kind: LearningKind, spec: LearningSpec): string {
  return dataToken(kind, spec, `${(spec.rows as unknown[]).length} values`);
}

/** What values that one node holds leave of the parameters, the same as if each had a node of its own. */
export function heldPosterior<Spec extends LearningSpec>(
  spec: Spec,
  { build }: KindRules<Spec>,
  stop: Stop,
): KindPosterior {
  const writer = networkWriter('byLaw');
  // The prediction is left out, so no new case is drawn along with the parameters.
  build({ ...spec, predict: undefined }, writer);
  const { nodes, links, observations } = writer.finish('');
  // The cast hides that this is only part of a model: if the readers below come to need another
  // member, the type check will not tell.
  const document = { id: '', networks: [{ id: '', name: '', nodes, links }] } as unknown as Model;
  const read = readModel(document, true);
  const group = calculationGroup(read, read.groups[0]);
  const setting = readCase(read, {
    id: '',
    observations: observations.map((each) => ({ ...each, network: '' })),
  });
  const places = new Map(group.variables.map(({ node, index }) => [node.id, index]));
  // Values are moved from node ids to variable indexes. A holding node must lie in the first
  // group, the only one read here, or its index would be undefined.
  const held = new Map(writer.held.map(({ node, values }) => [places.get(node)!, values]));
  const sampling = { ...samplingOf({ group, setting, feeds: new Map() }), held };
  const { blocks, constants } = planOf(sampling, { seed: 0 });
  const parts = blocks.map(
    (steps) => solvedPart(sampling, steps, constants, stop) ?? ledPart(sampling, steps, stop),
  );
  const rows = (spec.rows as unknown[]).length;
  // A led part offers `draw` alone, so the member `forms` tells the two apart. A single led part
  // changes the wording for the whole.
  const method = parts.every((part) => 'forms' in part)
    ? 'weighted draws around the posterior mode'
    : 'particles led to the data step by step';
  return {
    rows,
    forms: new Map(),
    learned: () => ({ model: String(spec.family), rows, method }),
    draw(count, random) {
      // One number from the stream seeds all parts, so equal streams give equal draws: 0.5 becomes
      // 1073741824.
      const key = { seed: Math.floor(random.uniform() * 2 ** 31) };
      const drawn = parts.map((part) => part.draw(count, key));
      return {
        columns: new Map(
          drawn.flatMap(({ columns }) =>
            [...columns]
              .filter(([index]) => !held.has(index))
              .map(([index, values]): [string, Float64Array] => [group.variables[index].node.id, values]),
          ),
        ),
        logEvidence: drawn.reduce((sum, { logEvidence }) => sum + logEvidence, 0),
        effective: Math.min(...drawn.map(({ effective }) => effective)),
      };
    },
  };
}

/** Draws that are led to the data step by step, where those around the highest place don't do them justice. */
function ledPart(sampling: Sampling, every: Step[], stop: Stop): Pick<SolvedPart, 'draw'> {
  const steps = mergedData(sampling, every);
  return {
    draw(count, key) {
      const { population, logEvidence } = temper(steps, count, { sampling, shared: [], key, stop, first: 0 });
      const { columns } = population.draws;
      // Columns are keyed by variable index, as in solved parts; the caller turns them into node
      // ids.
      return {
        columns: new Map(steps.map(({ variable: { index } }) => [index, valuesOf(columns[index])])),
        logEvidence,
        effective: count,
      };
    },
  };
}
