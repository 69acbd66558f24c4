/*
 * Builds the command list of the Network tab from a snapshot of conditions, and supplies the node
 * view callback that the View tab shares. Static tables name the node windows and table forms;
 * helper functions join them with cards, icons and conditions to make rows. The snapshot fixes
 * labels, check marks and enabled states, while the callbacks read the selection from the store
 * when they run. Many of them are wrapped so that the network workspace shows before the action
 * starts. Two notions of selection are kept apart: the single node whose properties show, and the
 * whole set of ringed nodes.
 */
import {
  ArrowExportRegular,
  ArrowImportRegular,
  CardUiRegular,
  ClipboardPasteRegular,
  CopyAddRegular,
  CopyRegular,
  CutRegular,
  DeleteRegular,
  EraserRegular,
  FlowRegular,
  LinkMultipleRegular,
  PaintBrushRegular,
} from '@fluentui/react-icons';
import type { TableForm } from '../../../common/document/tableTypes';
import { AddNodeIcon, AddSimulationNodeIcon } from '../../canvas/controls/CommandIcons';
import { focusCanvas } from '../../canvas/controls/cardKeys';
import { NODE_RELATIONS } from '../../canvas/controls/relations';
import { pasteCopiedNodes } from '../../canvas/network/nodeClipboard';
import { typeNodeName } from '../../inspector/node/nodeNaming';
import { NODE_CARDS, toggleFloating } from '../../inspector/nodeCards';
import { NODE_SECTION_ICONS } from '../../inspector/nodeSections';
import { shareCopy } from '../../model/clipboard/latestCopy';
import { useModelStore } from '../../model/store/modelStore';
import type { FloatingSectionKind } from '../../model/store/storeModelHelpers';
import { showWorkspace } from '../../model/views/workspaceViews';
import { TABLE_FORM_ICONS } from '../../tables/TableFormSwitcher';
import { type Command, type CommandRow, section } from '../../widgets/commands/command';
import { openTableForm } from '../actions/tableFormActions';
import type { CommandConditions } from '../commandConditions';
import { canvasCommands } from './canvasRows';
import { causalCommands } from './causalRows';
import { calculationCommands, historyRows } from './commonRows';
import { networkDiagnosticCommands } from './diagnosticRows';

/**
 * The getter itself, called anew in each callback, so that an action sees the selection of that
 * moment.
 */
const store = useModelStore.getState;

/** The commands of the Network tab, but for its notes. */
export function networkRows(now: CommandConditions): Command[] {
  return [
    ...historyRows('Network', 'edit', now),
    ...section('Network', 'Clipboard', clipboardRows(now)),
    ...section('Network', 'Create node', [
      {
        id: 'node.add',
        label: 'Add node',
        icon: AddNodeIcon,
        keybinding: 'N',
        enabled: now.idle && now.editable,
        run: onNetwork(() => typeNodeName(store().addNode())),
      },
      {
        id: 'node.addSimulation',
        label: 'Add simulation node',
        icon: AddSimulationNodeIcon,
        keybinding: 'Shift+N',
        enabled: now.idle && now.editable,
        run: onNetwork(() => typeNodeName(store().addSimulationNode())),
      },
      {
        id: 'node.connect',
        label: 'Connect',
        icon: FlowRegular,
        enabled: now.idle && now.editable,
        checked: now.tool === 'connect',
        run: onNetwork(toggleConnectTool),
      },
    ]),
    ...section('Network', 'Define node', definitionRows(now)),
    ...section('Network', 'Data', [
      {
        id: 'node.evidence',
        label: 'Observe…',
        icon: NODE_SECTION_ICONS.evidence,
        enabled: now.idle && now.hasNode,
        emphasis: true,
        run: onNetwork(() => store().setNodeView(selectedNode(), 'data')),
      },
    ]),
    ...section('Network', 'Node results', windowRows(RESULT_WINDOWS, now)),
    ...causalCommands(now),
    ...section('Network', 'Node view', [
      {
        id: 'network.toggleCharts',
        label: 'Node view',
        icon: CardUiRegular,
        enabled: now.idle,
        emphasis: true,
        checked: now.showNodeCharts,
        run: cycleNodeView,
      },
    ]),
    ...calculationCommands('Network', 'network', now),
    ...networkDiagnosticCommands(now),
    ...canvasCommands(now),
    ...section('Network', 'Trace', traceRows(now)),
  ];
}

/** The command, once the network shows. */
const onNetwork = (run: () => unknown) => () => {
  // Comes before the action, because some actions go on in the canvas, such as naming a node just
  // added or focusing the connect bar. The result of run is dropped, so a caller cannot wait for
  // it.
  showWorkspace('network');
  run();
};

function toggleConnectTool() {
  // The current tool is read from the store and not from the snapshot, which serves only for the
  // check mark.
  const { graphTool, setGraphTool } = store();
  // A second use of the command goes back to selecting and leaves the focus where it is.
  if (graphTool === 'connect') return setGraphTool('select');
  setGraphTool('connect');
  // Whoever has typed the command goes on there by key.
  focusCanvas('.zm-connect-bar button');
}

/** The one whose properties show. */
function selectedNode(): string[] {
  const { selectedNodeId } = store();
  // A list of one or none, so that callers can loop over it or pass it on without a null check.
  return selectedNodeId ? [selectedNodeId] : [];
}

/** All that have the ring. */
const selectedNodes = () => store().selectedNodeIds;

/** Of the selected nodes; of all when none is selected. */
export const cycleNodeView = onNetwork(() => {
  // The View tab runs this same callback, so a change here changes both entries.
  store().cycleNodeView(selectedNodes());
});

function clipboardRows(now: CommandConditions) {
  // Copying asks for less than this: a selected node is enough, even when the model is busy or
  // cannot be edited.
  const mayChange = now.idle && now.hasNode && now.editable;
  // On other pages nobody sees which node is to go.
  const mayRemove = mayChange && (now.workspace === 'network' || now.workspace === 'elicitation');
  // With the model workspace showing and a node selected, idle and editable, duplicate is enabled
  // but cut and delete are not. Duplicate can afford it, as it brings the network to the front
  // itself.
  return [
    {
      id: 'edit.copy',
      label: 'Copy node',
      icon: CopyRegular,
      enabled: now.hasNode,
      run: () => shareCopy(store().copyNodes(selectedNodes())),
    },
    {
      id: 'edit.cut',
      label: 'Cut node',
      icon: CutRegular,
      enabled: mayRemove,
      // Not wrapped in onNetwork: the command is also enabled on the elicitation page, and the
      // wrapper would take the user away from it. The same holds for delete.
      run: () => store().cutNodes(selectedNodes()),
    },
    {
      id: 'edit.paste',
      label: 'Paste node',
      icon: ClipboardPasteRegular,
      enabled: now.idle && now.hasCopiedNodes && now.editable,
      run: onNetwork(() => pasteCopiedNodes()),
    },
    {
      id: 'edit.duplicate',
      label: 'Duplicate node',
      icon: CopyAddRegular,
      enabled: mayChange,
      run: onNetwork(() => store().duplicateNodes(selectedNodes())),
    },
    {
      id: 'edit.formatPainter',
      label: 'Format painter',
      icon: PaintBrushRegular,
      enabled: now.idle && (now.painting || now.hasColour || now.hasNode),
      checked: now.painting,
      run: onNetwork(() => store().toggleFormatPainter()),
    },
    {
      id: 'edit.delete',
      label: 'Delete node',
      icon: DeleteRegular,
      enabled: mayRemove,
      danger: true,
      run: () => store().deleteNodes(selectedNodes()),
    },
  ];
}

/**
 * The fixed part of a window's row. Everything but kind is copied into the command as it stands;
 * icon, enabled and run are added by windowRows.
 */
interface NodeWindow {
  id: string;
  label: string;
  /**
   * The key that finds the window's card in NODE_CARDS and its icon, and that toggleFloating is
   * given. It does not become part of the command.
   */
  kind: FloatingSectionKind;
  keybinding?: string;
}

/**
 * The rows appear in this order. definitionRows looks for the id 'node.npt'; renaming it here
 * alone would silently remove the menu of table forms and their palette entries.
 */
const DEFINITION_WINDOWS: NodeWindow[] = [
  { id: 'node.details', label: 'Node details', kind: 'node' },
  { id: 'node.states', label: 'States', kind: 'states' },
  { id: 'node.npt', label: 'Probability table', kind: 'npt', keybinding: 'T' },
  { id: 'node.io', label: 'Connections', kind: 'io' },
  { id: 'node.constants', label: 'Constants', kind: 'constants' },
];

const RESULT_WINDOWS: NodeWindow[] = [
  { id: 'node.chart', label: 'Chart', kind: 'chart' },
  { id: 'node.statistics', label: 'Statistics', kind: 'statistics' },
  { id: 'node.marginals', label: 'Marginals', kind: 'marginals' },
];

/**
 * The Record type makes the compiler ask for a label whenever a form is added to TableForm. The
 * order of the keys is the order of the menu and of the palette entries.
 */
const TABLE_FORMS: Record<TableForm, string> = {
  manual: 'Manual grid',
  expression: 'Expression',
  partitioned: 'Partitioned',
  asymmetric: 'Asymmetric rules',
  boolean: 'Boolean function',
  rules: 'Decision rules',
};

/** The table's window has its forms in a menu, and in the palette. */
function definitionRows(now: CommandConditions): CommandRow[] {
  // One base entry per form, from which both the menu items and the palette commands are made. The
  // cast is needed because Object.keys is typed as returning plain strings.
  const forms = (Object.keys(TABLE_FORMS) as TableForm[]).map((form) => ({
    form,
    label: TABLE_FORMS[form],
    icon: TABLE_FORM_ICONS[form],
    run: () => openTableForm(form),
  }));
  // Menu items take onClick where commands take run, so form and run are taken out and run is put
  // back under the other name. With tableForm 'boolean', only 'Boolean function' gets the check
  // and the hint; for the others the spread of false adds nothing.
  const menu = forms.map(({ form, run, ...entry }) => ({
    ...entry,
    ...(form === now.tableForm && { checked: true, hint: 'Current form' }),
    onClick: run,
  }));
  // flatMap lets one row become several: the table's row turns into itself plus six palette
  // entries, and the others pass through unchanged.
  return windowRows(DEFINITION_WINDOWS, now).flatMap((row): CommandRow[] => {
    if (row.id !== 'node.npt') return [row];
    // Without a current table form the row gets no menu and the six entries are disabled.
    // Otherwise they follow the enabled state of the window's row and also need idle. The form
    // 'manual' becomes 'node.nptForm.manual', labelled 'Probability table: Manual grid'.
    return [
      { ...row, menu: now.tableForm && menu },
      ...forms.map(({ form, label, ...entry }) => ({
        ...entry,
        id: `node.nptForm.${form}`,
        label: `Probability table: ${label}`,
        enabled: now.idle && row.enabled && !!now.tableForm,
        paletteOnly: true,
      })),
    ];
  });
}

/** Each opens and closes the window of a card, as far as there is such a card. */
function windowRows(windows: NodeWindow[], now: CommandConditions): CommandRow[] {
  return windows.flatMap(({ kind, ...row }) => {
    const card = NODE_CARDS.find((each) => each.kind === kind);
    // An empty list makes flatMap leave the row out altogether. If the table's card were absent,
    // its form entries would go too, as they are derived from that row.
    if (!card) return [];
    // Only the States window depends on the type of node: it is disabled for simulation nodes.
    const applies = kind !== 'states' || !now.isSimulation;
    // A card that edits can be opened only while building; one that does not edit needs just a
    // selected node that it applies to.
    return {
      ...row,
      icon: NODE_SECTION_ICONS[kind],
      enabled: now.hasNode && (now.building || !card.edits) && applies,
      run: () => toggleFloating(kind),
    };
  });
}

function traceRows(now: CommandConditions) {
  // A count of 0 leaves the label bare, while 3 gives 'Highlight input nodes (3)'.
  const withCount = (label: string, count: number) => (count ? `${label} (${count})` : label);
  return [
    ...NODE_RELATIONS.map(({ name, label, relation, icon }) => ({
      id: `node.show${name}`,
      label,
      icon,
      enabled: now.hasNode,
      run: onNetwork(() => {
        // Runs once or not at all, since selectedNode gives at most one id. With several nodes
        // ringed, only the one whose properties show is traced.
        for (const id of selectedNode()) store().highlightRelatives(id, relation);
      }),
    })),
    {
      id: 'node.showDConnected',
      label: 'Show d-connected',
      icon: LinkMultipleRegular,
      enabled: now.hasNode,
      run: onNetwork(() => {
        for (const id of selectedNode()) store().highlightDConnected(id);
      }),
    },
    {
      id: 'node.highlightInputs',
      label: withCount('Highlight input nodes', now.inputs),
      icon: ArrowImportRegular,
      enabled: now.inputs > 0,
      run: onNetwork(() => store().highlightIo('input')),
    },
    {
      id: 'node.highlightOutputs',
      label: withCount('Highlight output nodes', now.outputs),
      icon: ArrowExportRegular,
      enabled: now.outputs > 0,
      run: onNetwork(() => store().highlightIo('output')),
    },
    {
      id: 'node.clearHighlight',
      label: 'Clear highlight',
      icon: EraserRegular,
      run: onNetwork(() => store().clearHighlight()),
    },
  ];
}
