/*
 * Offers menus that record what is observed of a node, or what it is set to, in any of the model's
 * own cases. The first level lists the cases and the next one the states of the node. A choice
 * goes to the store with its case and network ids, so it does not depend on which case is active.
 * Labels show the present setting of a case, and what can't be picked from a list is asked for
 * elsewhere.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import { CutRegular, DiamondRegular, OptionsRegular } from '@fluentui/react-icons';
import type { Case, Network, Node } from '../../../common/document/documentTypes';
import { interventionOn } from '../../inspector/observations/commitObservation';
import { interventionText } from '../../inspector/observations/DoControls';
import { openSoftObservation } from '../../inspector/observations/softObservationRequest';
import { SubMenu } from '../../kit/controls/SubMenu';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { askInterventionValue } from './causalActions';

interface CaseMenuProps {
  node: Node;
  network: Network;
}

/** Observes a node of states in any case. */
export function ObserveMenu({ node, network }: CaseMenuProps) {
  // observationFor is a plain call that triggers no render. The subscription to the model is what
  // gets the labels and marks read again after a change.
  const model = useModelStore((state) => state.model);
  const { observationFor, setObservation, clearObservation } = useModelStore.getState();
  return (
    <>
      <SubMenu label="Observe" icon={<DiamondRegular />}>
        {ownCases(model).map(({ id: caseId }) => {
          const entries = observationFor(node.id, caseId, network.id)?.entries ?? [];
          // Only a single entry counts as an observed state. Several entries leave this undefined:
          // the case then shows no value and no mark, but still has its Clear row, which depends
          // on entries.
          const observed = entries.length === 1 ? String(entries[0].value) : undefined;
          return (
            <SubMenu key={caseId} label={observed ? `${caseId} · ${observed}` : caseId}>
              {node.configuration.states?.map((state) => (
                <MenuItem key={state} onClick={() => setObservation(node.id, state, caseId, network.id)}>
                  {state === observed && '◆ '}
                  {state}
                </MenuItem>
              ))}
              {entries.length > 0 && (
                <>
                  <MenuDivider />
                  <MenuItem onClick={() => clearObservation(node.id, caseId, network.id)}>Clear</MenuItem>
                </>
              )}
            </SubMenu>
          );
        })}
      </SubMenu>
      <MenuItem icon={<OptionsRegular />} onClick={() => openSoftObservation(network.id, node.id)}>
        Soft observation…
      </MenuItem>
    </>
  );
}

/** Sets a node of a causal network in any case. */
export function InterventionMenu({ node, network }: CaseMenuProps) {
  const model = useModelStore((state) => state.model);
  return (
    <SubMenu label="Set do() intervention" icon={<CutRegular />}>
      {ownCases(model).map((each) => (
        <CaseInterventionMenu key={each.id} node={node} network={network} each={each} />
      ))}
    </SubMenu>
  );
}

/**
 * Reads the store without subscribing. It relies on InterventionMenu, which subscribes to the
 * model and renders it again after a change.
 */
function CaseInterventionMenu({ node, network, each: { id: caseId } }: CaseMenuProps & { each: Case }) {
  const { model, setIntervention, clearIntervention } = useModelStore.getState();
  const present = interventionOn(model, caseId, network.id, node.id);
  // The text of the state or, without one, of the value. A value of 0 becomes "0" and is shown as
  // "(now 0)", since only a missing intervention leaves this undefined.
  const current = present && String(present.state ?? present.value);
  // A node without states gets an empty list, and with it the row that asks for a value in place
  // of one row per state.
  const { states = [] } = node.configuration;
  const ask = () =>
    askInterventionValue(
      { node, networkId: network.id, caseId },
      { title: `do( ${node.name || node.id} = ? )  —  ${caseId}`, value: current },
    );
  return (
    <SubMenu label={present ? `${caseId} · ${interventionText(node, present)}` : caseId}>
      {states.map((state) => (
        <MenuItem key={state} onClick={() => setIntervention(node.id, { state }, caseId, network.id)}>
          {state === current && '◆ '}
          {interventionText(node, { state })}
        </MenuItem>
      ))}
      {!states.length && (
        <MenuItem onClick={ask}>Set a value…{current !== undefined && ` (now ${current})`}</MenuItem>
      )}
      {present && (
        <>
          <MenuDivider />
          <MenuItem onClick={() => clearIntervention(node.id, caseId, network.id)}>Clear</MenuItem>
        </>
      )}
    </SubMenu>
  );
}
