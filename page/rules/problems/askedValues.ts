/*
 * Warns where a table built from an expert's answers is used for parent values outside those asked
 * about. For each continuous parent, the span of the asked values is compared with where the
 * parent usually lies, and a span that is exceeded yields one problem.
 */
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { tableMatchesElicitation } from '../../model/elicitation/elicitedTableMark';
import { usualValuesBeyond } from '../entries/usualValues';
import { networkIndex } from './networkIndex';
import { type ModelProblem, onNode } from './problemTypes';

/** Tables made from an expert's answers that are read where nobody asked him. */
export function checkAskedValues(model: Model): ModelProblem[] {
  return model.networks.flatMap((network) =>
    network.nodes.flatMap((node): ModelProblem[] => {
      const record = node.configuration.table?.elicitation;
      // A table that no longer matches the recorded answers is passed over, as the warning speaks
      // of what the expert said.
      if (!record || !tableMatchesElicitation(node)) return [];
      return record.parents.flatMap(({ id, kind }): ModelProblem[] => {
        const parent = networkIndex(network).nodeById.get(id);
        // The record may name a parent that the network no longer has, so the lookup can come back
        // empty. Each missing piece makes the chain falsy and ends the check for this parent
        // alone.
        const asked = kind === 'continuous' && parent && askedValues(record, id);
        const usual = asked && usualValuesBeyond(model, network, parent, asked);
        if (!usual) return [];
        const name = parent.name || parent.id;
        const where = usual.caseId ? `in case “${usual.caseId}” ` : '';
        return [
          {
            code: 'npt.beyond-answers',
            severity: 'warning',
            message: `The expert was asked about ${name} from ${figure(asked[0])} to ${figure(asked[1])}, and ${where}it mostly lies between ${figure(usual.low)} and ${figure(usual.high)}: what the table has there, nobody said. Ask about these values too.`,
            networkId: network.id,
            networkName: network.name || network.id,
            ...onNode(node),
            target: { kind: 'npt' },
          },
        ];
      });
    }),
  );
}

/** From the least to the greatest value of a factor that an answer is about. */
function askedValues({ answers }: ElicitationRecord, factor: string): [number, number] | undefined {
  // Answers without a finite number for the factor drop out: 10, 40 and 25 give [10, 40]. With
  // none left the result is undefined, since the minimum of an empty list would be Infinity.
  const values = answers.map(({ config }) => Number(entryOf(config, factor))).filter(Number.isFinite);
  return values.length ? [Math.min(...values), Math.max(...values)] : undefined;
}

function figure(value: number) {
  return formatSignificant(value, 3);
}
