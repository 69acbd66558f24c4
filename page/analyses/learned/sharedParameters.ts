import type { Model } from '../../../common/document/documentTypes';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { regressionLink } from '../../../common/learning/regressionKinds';
import { groupedBy } from '../../../common/lists/groupedBy';
import type { LearningNetwork } from '../../engine/constructs/learningNetworks';
import { credibleRows, type ParameterRow } from '../../learning/results/parameterRows';

/** A figure that several analyses have learned from the same data set. */
interface SharedParameter {
  key: string;
  name: string;
  /** Each under the name of its network. */
  rows: ParameterRow[];
}

/** The figures that can be set side by side: of one name, from one data set, learned by one kind of model. */
export function sharedParameters(model: Model, learned: readonly LearningNetwork[]): SharedParameter[] {
  const figures = learned.flatMap(({ rec, network }) => {
    const { id: tableId } = rec.dataTable ?? {};
    if (!tableId) return [];
    return credibleRows(model, rec)
      .filter(({ block, mean }) => block !== 'population' && mean !== undefined)
      .map((row) => ({
        key: [tableId, modelForm(rec), row.nodeId, row.name].join('\0'),
        name: row.nodeId,
        row: { ...row, name: network.name },
      }));
  });
  return [...groupedBy(figures, ({ key }) => key)]
    .filter(([, group]) => group.length > 1)
    .map(([key, group]) => ({ key, name: group[0].name, rows: group.map(({ row }) => row) }));
}

/** μ of a Normal and of a LogNormal law are different things, and so are slopes under different links. */
function modelForm({ kind, spec }: LearningConstruct) {
  const { family = '', link } = spec as Partial<GlmSpec>;
  return [kind, family, kind === 'glm' ? regressionLink({ family, link }) : ''].join(' ');
}
