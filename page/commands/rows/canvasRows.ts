/*
 * Builds the commands for the drawing of the active network: viewing, layout, arranging, saving
 * and export. Most of them change nothing themselves but switch to the network workspace and leave
 * a request in the model store, while the grid, the lock and the saved layout are handled by store
 * methods directly. The rows for automatic layout and for arranging take the area and the request
 * function as parameters, so that another drawing can use them with its own ids and its own way to
 * ask.
 */
import {
  AlignCenterHorizontalRegular,
  AlignLeftRegular,
  AlignRightRegular,
  AlignSpaceEvenlyHorizontalRegular,
  AlignSpaceEvenlyVerticalRegular,
  AlignTopRegular,
  ArrowResetRegular,
  BroomRegular,
  GridDotsRegular,
  ImageRegular,
  LockClosedRegular,
  LockOpenRegular,
  OrganizationHorizontalRegular,
  OrganizationRegular,
  SaveRegular,
  TableMoveBelowRegular,
  TableMoveRightRegular,
  ZoomFitRegular,
  ZoomInRegular,
  ZoomOutRegular,
} from '@fluentui/react-icons';
import { LAYOUT_DIRECTIONS } from '../../canvas/controls/LayoutMenu';
import { ARRANGE_OPERATIONS, type ArrangeOperation, arrangeMinimum } from '../../canvas/layout/arrange';
import { useModelStore } from '../../model/store/modelStore';
import type { Direction } from '../../model/store/storeRecords';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';
import { edgeStyleCommand } from './commonRows';

const store = useModelStore.getState;

/** What concerns the whole drawing of the active network. The canvas carries most of it out. */
export function canvasCommands(now: CommandConditions): Command[] {
  return [...section('Network', 'Canvas', viewRows(now)), ...section('Network', 'Layout', layoutRows(now))];
}

/**
 * Taken from the store's method, so that `ask` accepts exactly its arguments and a change there
 * shows up as a type error here.
 */
type Request = Parameters<ReturnType<typeof store>['requestGraphAction']>;

/**
 * Returns a callback and does nothing when called, so rows can be built on every change of the
 * conditions without sending requests.
 */
const ask =
  (...request: Request) =>
  () => {
    // The workspace is shown before the request is made, as the commands can be started from
    // elsewhere and the canvas is what carries the request out.
    showWorkspace('network');
    store().requestGraphAction(...request);
  };

function viewRows(now: CommandConditions) {
  return [
    { id: 'network.zoomIn', label: 'Zoom in', icon: ZoomInRegular, run: ask('zoomIn') },
    { id: 'network.zoomOut', label: 'Zoom out', icon: ZoomOutRegular, run: ask('zoomOut') },
    { id: 'network.fit', label: 'Fit to view', icon: ZoomFitRegular, run: ask('fit') },
    {
      id: 'network.toggleGrid',
      label: now.showGrid ? 'Hide background grid' : 'Show background grid',
      icon: GridDotsRegular,
      checked: now.showGrid,
      run() {
        showWorkspace('network');
        store().toggleGrid();
      },
    },
    {
      id: 'network.lock',
      label: now.interactive ? 'Lock canvas' : 'Unlock canvas',
      icon: now.interactive ? LockOpenRegular : LockClosedRegular,
      checked: !now.interactive,
      // The mark means locked, so it is the reverse of `interactive`, while the label names what a
      // click will do.
      run() {
        showWorkspace('network');
        store().toggleGraphInteractive();
      },
    },
    edgeStyleCommand('network', now),
  ];
}

/** The layouts in each direction and the last of them once more, for the canvas and for the model map. */
export function autoLayoutRows(
  area: string,
  direction: Direction,
  { idle }: CommandConditions,
  request: typeof ask,
) {
  // One row for each direction, with ids such as 'network.layoutLR', and the present direction
  // checked. 'tidy' passes no direction with its request. The last part of its id is also what
  // makes the dropdown draw a line above it.
  return [
    ...LAYOUT_DIRECTIONS.map(({ dir, label }) => ({
      id: `${area}.layout${dir}`,
      label: `Layout ${label.toLowerCase()}`,
      icon: dir === 'LR' || dir === 'RL' ? OrganizationHorizontalRegular : OrganizationRegular,
      enabled: idle,
      checked: direction === dir,
      run: request('layout', dir),
    })),
    { id: `${area}.tidy`, label: 'Tidy layout', icon: BroomRegular, enabled: idle, run: request('tidy') },
  ];
}

/**
 * These names become the last part of the command ids, and the ribbon relies on them: ids with
 * '.align' or '.distribute' go to the arrange menu, and 'distributeH' starts a new part there.
 * Renaming one can move its command to the other menu.
 */
const ARRANGEMENTS: Record<ArrangeOperation, { name: string; icon: Command['icon'] }> = {
  left: { name: 'alignLeft', icon: AlignLeftRegular },
  hcentre: { name: 'alignCentre', icon: AlignCenterHorizontalRegular },
  right: { name: 'alignRight', icon: AlignRightRegular },
  top: { name: 'alignTop', icon: AlignTopRegular },
  h: { name: 'distributeH', icon: AlignSpaceEvenlyHorizontalRegular },
  v: { name: 'distributeV', icon: AlignSpaceEvenlyVerticalRegular },
};

/**
 * The operation goes in as the fourth argument, with the two between left undefined: 'left' asks
 * for ('align', undefined, undefined, 'left') and 'h' for ('distribute', undefined, undefined,
 * 'h'). Whether a row is enabled is left to the caller, which knows the selection.
 */
export function arrangeRows(area: string, isEnabled: (op: ArrangeOperation) => boolean, request: typeof ask) {
  return ARRANGE_OPERATIONS.map(({ op, label }) => ({
    id: `${area}.${ARRANGEMENTS[op].name}`,
    label,
    icon: ARRANGEMENTS[op].icon,
    enabled: isEnabled(op),
    run: request(op === 'h' || op === 'v' ? 'distribute' : 'align', undefined, undefined, op),
  }));
}

/**
 * The order is what the layout menu shows, and lines are drawn above the rows ending in 'tidy',
 * 'saveLayout' and 'exportSvg'. Arranging needs at least as many selected nodes as
 * `arrangeMinimum` gives for that operation, so rows can become available one after another as the
 * selection grows.
 */
function layoutRows(now: CommandConditions) {
  return [
    ...autoLayoutRows('network', now.direction, now, ask),
    {
      id: 'network.timeGridH',
      label: 'Arrange as time series — horizontal',
      icon: TableMoveRightRegular,
      enabled: now.idle,
      run: ask('timeGrid', 'LR'),
    },
    {
      id: 'network.timeGridV',
      label: 'Arrange as time series — vertical',
      icon: TableMoveBelowRegular,
      enabled: now.idle,
      run: ask('timeGrid', 'TB'),
    },
    ...arrangeRows('network', (op) => now.idle && now.selected >= arrangeMinimum(op), ask),
    {
      id: 'network.saveLayout',
      label: 'Save graph layout',
      icon: SaveRegular,
      enabled: now.idle,
      // Goes straight to the store without switching the workspace, unlike the requests that the
      // canvas carries out.
      run: () => store().saveLayout(),
    },
    {
      id: 'network.restoreLayout',
      label: 'Restore graph layout',
      icon: ArrowResetRegular,
      enabled: now.idle && now.hasSavedLayout,
      // Enabled just when a layout has been saved, so there is something to return to.
      run: () => store().restoreLayout(),
    },
    {
      id: 'network.exportSvg',
      label: 'Export the network as an image',
      icon: ImageRegular,
      run: ask('export', undefined, 'svg'),
      menu: [
        { label: 'SVG (vector)', onClick: ask('export', undefined, 'svg') },
        { label: 'PNG (image)', onClick: ask('export', undefined, 'png') },
      ],
    },
  ];
}
