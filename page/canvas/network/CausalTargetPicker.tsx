/*
 * Lists the nodes downstream of a cause and, on a click, shows a notice on whether the effect on
 * that node is identifiable. The list is an asynchronous answer, and a single disabled row takes
 * its place while it is pending, failed or empty.
 */
import { MenuItem } from '@fluentui/react-components';
import {
  causalDescendants,
  causalIdentificationLine,
  causalNodeLabel,
  IDENTIFIABILITY_TITLE,
} from '../../engine/causal/causalIdentification';
import { useModelStore } from '../../model/store/modelStore';
import { useAnswer } from '../../widgets/useAnswer';

interface CausalTargetPickerProps {
  networkId: string;
  nodeId: string;
}

/** Menu rows of the nodes that a node can change, in its network and beyond. Each tells whether that effect is identifiable. */
export function CausalTargetPicker({ networkId, nodeId }: CausalTargetPickerProps) {
  const { model, showNotice } = useModelStore.getState();
  const cause = { network: networkId, node: nodeId };
  const { result, pending, error } = useAnswer(`${networkId}|${nodeId}`, () =>
    causalDescendants(model, cause),
  );
  const note = pending
    ? 'Finding the downstream nodes…'
    : (error ?? (result?.length ? undefined : 'No downstream nodes to affect'));
  // Pending, an error message and a missing or empty result each give a note, so the rows below
  // can count on a result.
  if (note) return <MenuItem disabled>{note}</MenuItem>;
  return result!.map((target) => (
    <MenuItem
      key={`${target.network}|${target.node}`}
      onClick={async () => {
        const line = causalIdentificationLine(model, cause, target);
        // A rejected answer is turned into its message, so the notice appears in that case too.
        showNotice(IDENTIFIABILITY_TITLE, await line.catch(({ message }: Error) => message));
      }}
    >
      {causalNodeLabel(model, target, networkId)}
    </MenuItem>
  ));
}
