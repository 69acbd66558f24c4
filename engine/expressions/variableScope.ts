import { passesDistribution } from '../document/links';
import type { CalculationGroup, CaseSetting, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import type { FigureRequest, Named, ReadNode, Scope } from './compile';

/** What a group's expressions read beside the draws of their parents. */
export interface OutsideValues {
  /** The number that a link passes, by its position in the model. */
  passedNumber(link: number): number;
  /** A figure of another node, read from its own result. */
  figure(request: FigureRequest, variable: Variable): number;
}

/** On a prepared group: nothing is left for it to ask. */
export const NOTHING_OUTSIDE: OutsideValues = {
  passedNumber: () => Number.NaN,
  figure: () => Number.NaN,
};

/** The names of a variable's expressions in one case. */
export function variableScope(
  group: CalculationGroup,
  variable: Variable,
  setting: Pick<CaseSetting, 'constants'>,
  outside: OutsideValues,
): Scope {
  const { model, variables } = group;
  const { node, parents, names } = variable;
  const own = setting.constants.get(nodeKey(node));
  const fed = fedLinks(model.links, variable);
  const column = (position: number): Named => {
    return { kind: 'column', position, node: readNode(variables[parents[position]].node) };
  };
  return {
    named(name) {
      const position = names.get(name);
      if (position !== undefined) return column(position);
      const constant = own?.get(name) ?? node.constants.get(name);
      if (constant !== undefined) return { kind: 'constant', value: constant };
      const link = node.passed.get(name);
      if (link === undefined) return undefined;
      const place = fed.indexOf(link);
      if (place < 0) return { kind: 'constant', value: outside.passedNumber(link) };
      const { sourceNetwork, sourceNode } = model.links[link];
      const source = readNode(model.networks[sourceNetwork].nodes[sourceNode]);
      return { kind: 'column', position: parents.length + place, node: source };
    },
    parents: node.parents.map((_, position) => column(position)),
    figure: (request) => outside.figure(request, variable),
  };
}

export function readNode({ id, type, states }: ReadNode): ReadNode {
  return { id, type, states };
}

/** Links from other groups whose whole distribution the variable's expressions read by name. */
function fedLinks(links: CalculationGroup['model']['links'], { node }: Variable) {
  return [...new Set(node.passed.values())].filter(
    (link) => !links[link].inside && passesDistribution(links[link]),
  );
}
