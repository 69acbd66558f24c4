/*
 * Gathers the commands of the model map: view, layout and tracing between networks. Most go
 * through onMap, which shows the model workspace before it acts, and many of those through ask,
 * which leaves a request in the store for the map to carry out. Saving and restoring the layout do
 * not switch workspace. Labels and check marks reflect the conditions at the time of building.
 */
import {
  AlertRegular,
  ArrowResetRegular,
  EraserRegular,
  ImageRegular,
  LockClosedRegular,
  LockOpenRegular,
  PlugDisconnectedRegular,
  SaveRegular,
  SquareMultipleRegular,
  ZoomFitRegular,
  ZoomInRegular,
  ZoomOutRegular,
} from '@fluentui/react-icons';
import { NETWORK_RELATIONS } from '../../canvas/controls/relations';
import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';
import { arrangeRows, autoLayoutRows } from './canvasRows';
import { edgeStyleCommand } from './commonRows';

const store = useModelStore.getState;

/** What concerns the model map. The map carries most of it out. */
export function mapCommands(now: CommandConditions): Command[] {
  return [
    ...section('Model', 'Canvas', viewRows(now)),
    ...section('Model', 'Layout', layoutRows(now)),
    ...section('Model', 'Trace', traceRows(now)),
  ];
}

/** The command, once the map shows. */
const onMap = (run: () => unknown) => () => {
  // The order matters: the map has to be the workspace in view before it is asked for something.
  showWorkspace('model');
  run();
};

/**
 * Returns a handler and does nothing until that is called. The parameter types are taken from the
 * store's own action, so a request that it does not accept fails to compile.
 */
const ask = (...request: Parameters<ReturnType<typeof store>['requestModelAction']>) =>
  onMap(() => store().requestModelAction(...request));

/**
 * Compact cards and the lock work differently: the first sets the opposite of what the row was
 * built with, so compact becomes 'full', while the second lets the store toggle its own value.
 */
function viewRows(now: CommandConditions) {
  return [
    { id: 'model.zoomIn', label: 'Zoom in', icon: ZoomInRegular, run: ask('zoomIn') },
    { id: 'model.zoomOut', label: 'Zoom out', icon: ZoomOutRegular, run: ask('zoomOut') },
    { id: 'model.fit', label: 'Fit to view', icon: ZoomFitRegular, run: ask('fit') },
    {
      id: 'model.modelCompact',
      label: 'Compact cards',
      icon: SquareMultipleRegular,
      checked: now.mapCompact,
      run: onMap(() => store().setModelCompact(now.mapCompact ? 'full' : 'compact')),
    },
    {
      id: 'model.audit',
      label: 'Find unconnected I/O',
      icon: PlugDisconnectedRegular,
      run: ask('audit'),
    },
    {
      id: 'model.lock',
      label: now.mapInteractive ? 'Lock canvas' : 'Unlock canvas',
      icon: now.mapInteractive ? LockOpenRegular : LockClosedRegular,
      checked: !now.mapInteractive,
      run: onMap(() => store().toggleModelInteractive()),
    },
    edgeStyleCommand('model', now),
  ];
}

function layoutRows(now: CommandConditions) {
  // `ask` is handed to the shared builders, so that their rows can send requests to this map.
  return [
    ...autoLayoutRows('model', now.mapDirection, now, ask),
    ...arrangeRows('model', () => now.idle, ask),
    {
      id: 'model.saveLayout',
      label: 'Save model layout',
      icon: SaveRegular,
      enabled: now.idle,
      // When the map is in view it is asked to save its layout; otherwise the store saves it
      // directly. That way saving does not pull the user away from another workspace.
      run: () =>
        store().workspace === 'model' ? store().requestModelAction('saveLayout') : store().saveModelLayout(),
    },
    {
      id: 'model.restoreLayout',
      label: 'Restore model layout',
      icon: ArrowResetRegular,
      enabled: now.idle && now.hasSavedMap,
      // Goes to the store in either case, and needs a saved layout to return to.
      run: () => store().restoreModelLayout(),
    },
    {
      id: 'model.exportSvg',
      label: 'Export the Model as an image',
      icon: ImageRegular,
      run: ask('export', undefined, 'svg'),
      menu: [
        { label: 'SVG (vector)', onClick: ask('export', undefined, 'svg') },
        { label: 'PNG (image)', onClick: ask('export', undefined, 'png') },
      ],
    },
  ];
}

function traceRows(now: CommandConditions) {
  // One row for each relation, its id made from the name: a name "Parents" would give
  // model.showParents. The active network is read on the click, after the map is shown.
  return [
    ...NETWORK_RELATIONS.map(({ name, label, relation, icon }) => ({
      id: `model.show${name}`,
      label,
      icon,
      enabled: now.hasNetwork,
      run: onMap(() => store().highlightNetworkRelatives(store().activeNetworkId, relation)),
    })),
    {
      id: 'model.highlightNeedsCalc',
      label: 'Highlight BNs needing recalculation',
      icon: AlertRegular,
      enabled: now.needsCalc,
      run: onMap(() => store().highlightNetworksNeedingCalc()),
    },
    {
      id: 'model.clearHighlight',
      label: 'Clear highlight',
      icon: EraserRegular,
      run: onMap(() => store().clearHighlight()),
    },
  ];
}
