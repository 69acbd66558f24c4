/*
 * Supplies the rows that more than one tab shows: history, calculation and edge style, along with
 * a helper that opens a tab of the left pane. Callers pass a group and an area, and the area keeps
 * the ids of each tab apart. What a row shows comes from the conditions it was built with, whereas
 * toggles and cycles start from the store's value at the time of the click.
 */
import {
  ArrowRedoRegular,
  ArrowUndoRegular,
  FlashAutoRegular,
  OrganizationRegular,
  PlayRegular,
} from '@fluentui/react-icons';
import {
  calculationTargetNetworks,
  networkScopeLabel,
} from '../../calculation/architecture/calculationTargets';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { calculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { EDGE_STYLES, edgeStyleIcon, edgeStyleLabel, nextEdgeStyle } from '../../canvas/controls/edgeStyles';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { redoNextStep, undoLastStep } from '../../model/views/historyKeys';
import { type Command, type RibbonGroup, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

/*
 * Commands that several tabs carry, each under ids of its own: `area` is what the ids begin with.
 */

const store = useModelStore.getState;

/**
 * With area 'data' the ids become data.undo and data.redo. Both rows need idle as well as a step
 * to go to.
 */
export function historyRows(group: RibbonGroup, area: string, now: CommandConditions): Command[] {
  return section(group, 'History', [
    {
      id: `${area}.undo`,
      label: 'Undo',
      icon: ArrowUndoRegular,
      enabled: now.idle && now.canUndo,
      run: undoLastStep,
    },
    {
      id: `${area}.redo`,
      label: 'Redo',
      icon: ArrowRedoRegular,
      enabled: now.idle && now.canRedo,
      run: redoNextStep,
    },
  ]);
}

/** The ribbon leaves this section out: the navigation row has a button for it. */
export function calculationCommands(group: RibbonGroup, area: string, now: CommandConditions): Command[] {
  // Plain calculation is held back while busy or blocked. Calculating with ancestors looks at busy
  // and hasNetwork instead.
  return section(group, 'Calculate', [
    {
      id: `${area}.calculate`,
      label: 'Calculate',
      icon: PlayRegular,
      keybinding: 'Ctrl+Enter',
      enabled: !now.calculationBusy && !now.blocked,
      run: () => calculateCommand(),
    },
    {
      id: `${area}.autoCalc`,
      label: 'Auto-calculate',
      icon: FlashAutoRegular,
      checked: now.autoCalculate,
      // Flips the value now in the store and not the one shown by `checked`, so a row built
      // earlier still toggles correctly.
      run: () => store().setAutoCalculate(!store().autoCalculate),
    },
    {
      id: `${area}.calcAncestors`,
      label: 'Calculate with ancestors',
      icon: PlayRegular,
      enabled: !now.calculationBusy && now.hasNetwork,
      run: calculateChosen,
    },
    {
      id: `${area}.junctionTrees`,
      label: 'Junction trees',
      icon: OrganizationRegular,
      run: () => store().setJtInspectOpen(true),
    },
  ]);
}

/** The selected group of networks, else the active network. */
function calculateChosen() {
  const { model, selectedGroupId: groupId, activeNetworkId } = store();
  // The same object finds the targets and names their scope, which keeps the label in step with
  // what is calculated. When no targets are found, nothing starts.
  const chosen = { groupId, activeNetworkId };
  const targets = calculationTargetNetworks(model, chosen);
  if (targets.length) return calculateWithAncestors(targets, networkScopeLabel(model, chosen, targets));
}

/** Opens a tab of the left pane. */
export function showLeftTab(tab: StoreState['leftPanelTab']) {
  store().setLeftPanelTab(tab);
  store().requestPanel('left', true);
}

/** One style serves the network and the model map. */
export function edgeStyleCommand(area: string, { edgeStyle }: CommandConditions) {
  return {
    id: `${area}.edgeStyle`,
    label: `Edge style: ${edgeStyleLabel(edgeStyle)}`,
    icon: edgeStyleIcon(edgeStyle),
    // The main action steps on from the style now in the store, while a menu entry sets its own
    // style directly. The check marks show the style known when the row was built.
    run: () => store().setEdgeStyle(nextEdgeStyle(store().edgeStyle)),
    menuNoPrimary: true,
    menu: EDGE_STYLES.map(({ value, label, icon, hint }) => ({
      label,
      icon,
      hint,
      checked: value === edgeStyle,
      onClick: () => store().setEdgeStyle(value),
    })),
  };
}
