import type { Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { FittedForm } from '../../../common/routes/learningRouteTypes';

/** The law that the user picked for an input, by the input's id. */
export type PickedFamilies = Readonly<Record<string, string>>;

/** The nodes with the laws that were picked in place of those with the lowest AIC. */
export function applyChosenInputFamilies(
  { nodes, inputFamilies = [] }: Pick<FittedForm, 'nodes' | 'inputFamilies'>,
  picked: PickedFamilies,
): Node[] {
  return nodes.map((node) => {
    const { chosen, families = [] } = inputFamilies.find((each) => each.node === node.id) ?? {};
    const own = families.find(({ family }) => family === entryOf(picked, node.id));
    if (!own || own.family === chosen) return node;
    const lowest = families.find(({ family }) => family === chosen);
    const over = `${chosen}${lowest ? ` (AIC ${lowest.aic.toFixed(1)})` : ''}`;
    return {
      ...node,
      description: `${node.name}: ${own.family}, chosen by hand (AIC ${own.aic.toFixed(1)}) over the lowest-AIC ${over}.`,
      configuration: {
        ...node.configuration,
        table: { ...node.configuration.table, expressions: [own.expression] },
      },
    };
  });
}
