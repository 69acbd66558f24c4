import type {
  Case,
  DataTable,
  Model,
  Network,
  Node,
  NodeGroup,
} from '../../../common/document/documentTypes';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { chartFontFamily, textWidth } from '../../kit/charts/textMeasure';
import { networkById } from '../../model/document/modelLookUps';
import { nodeGroupSections, nodeGroupsOfNetwork, variableKey } from '../../model/networks/groups';
import type { StoreState } from '../../model/store/storeState';
import type { CaseCellTarget } from './caseCells';
import { constructTable } from './constructTable';

/** A node's observation, or the value of one of its constants. The key is that of node groups. */
type CaseGridRow =
  | { kind: 'node'; key: string; node: Node }
  | { kind: 'const'; key: string; node: Node; varName: string; def: number | string };

/** A row with the network that it is in. */
export interface PlacedRow {
  network: Network;
  row: CaseGridRow;
}

function caseGridRows(
  nodes: readonly Node[],
  hidden: ReadonlySet<string> = new Set(),
): { nodeRows: CaseGridRow[]; constRows: CaseGridRow[] } {
  const shown = nodes.filter(({ id }) => !hidden.has(id));
  return {
    nodeRows: shown.map((node) => ({ kind: 'node', key: node.id, node })),
    constRows: shown.flatMap((node) =>
      (node.configuration.variables ?? []).map(({ name, value }) => ({
        ...{ kind: 'const' as const, key: variableKey(node.id, name), node, varName: name, def: value },
      })),
    ),
  };
}

/** The rows of a network without those that its data set gives. No case sets the constants of a run over time. */
export function networkRows(model: Model, network: Network) {
  const rows = caseGridRows(network.nodes, constructTable(model, network.id)?.fedNodes);
  return isSteppedNetwork(network) ? { ...rows, constRows: [] } : rows;
}

type ViewState = Pick<StoreState, 'dataTableMode' | 'hiddenRows' | 'dataScopeGroupId' | 'activeNetworkId'>;

/** The networks of the group shown, else the active one. */
export function networksInScope(
  model: Model,
  { dataScopeGroupId, activeNetworkId }: Pick<ViewState, 'dataScopeGroupId' | 'activeNetworkId'>,
): { group?: { id: string; label: string }; networks: Network[] } {
  const group = model.groups?.find(({ id }) => id === dataScopeGroupId);
  if (group) return { group, networks: group.members.flatMap((id) => networkById(model, id) ?? []) };
  const shown = networkById(model, activeNetworkId) ?? model.networks[0];
  return { networks: shown ? [shown] : [] };
}

/** A section of a network's rows. Without a group: what stands in none. */
interface RowSection {
  group?: NodeGroup;
  rows: PlacedRow[];
}

/** The visible rows of a network, as its node groups order them. */
function rowSections(model: Model, network: Network, state: ViewState, inGroupScope: boolean): RowSection[] {
  const { nodeRows, constRows } = networkRows(model, network);
  const hidden = new Set(inGroupScope ? [] : state.hiddenRows[state.dataTableMode]);
  const rows = [...nodeRows, ...(state.dataTableMode === 'data' ? constRows : [])];
  const visible = new Map(
    rows.filter(({ key }) => !hidden.has(key)).map((row) => [row.key, { network, row }]),
  );
  if (!nodeGroupsOfNetwork(model, network.id).length) return [{ rows: [...visible.values()] }];
  return nodeGroupSections(model, network).map(({ group, keys }) => ({
    group,
    rows: keys.flatMap((key) => visible.get(key) ?? []),
  }));
}

export function cellTarget({ network, row }: PlacedRow): CaseCellTarget {
  return { network, node: row.node, constantName: row.kind === 'const' ? row.varName : undefined };
}

/** A line of the layout with a row for each node. */
export type GridLine =
  | { kind: 'network'; network: Network }
  | { kind: 'dataSet'; network: Network; table: DataTable }
  | { kind: 'group'; network: Network; group: NodeGroup; index: number; count: number }
  | { kind: 'label'; id: string; text: string }
  | { kind: 'empty'; id: string }
  /** `place`: its position among the placed rows. */
  | { kind: 'row'; place: number; placed: PlacedRow };

/** The lines of the networks, and all rows in their order: those of collapsed groups have a place but no line. */
export function gridLines(
  model: Model,
  networks: readonly Network[],
  state: ViewState & Pick<StoreState, 'dataGroupsCollapsed'>,
  inGroupScope: boolean,
): { lines: GridLine[]; rows: PlacedRow[] } {
  const lines: GridLine[] = [];
  const rows: PlacedRow[] = [];
  for (const network of networks) {
    lines.push({ kind: 'network', network });
    const table = constructTable(model, network.id)?.table;
    if (table) lines.push({ kind: 'dataSet', network, table });
    const sections = rowSections(model, network, state, inGroupScope);
    const count = sections.length - 1;
    sections.forEach((section, index) => {
      const { group } = section;
      if (group) lines.push({ kind: 'group', network, group, index, count });
      else if (count && section.rows.length)
        lines.push({ kind: 'label', id: `${network.id} rest`, text: 'Ungrouped' });
      const isShown = !group || !state.dataGroupsCollapsed.includes(group.id);
      if (group && isShown && !section.rows.length) lines.push({ kind: 'empty', id: group.id });
      let constants = !count;
      for (const placed of section.rows) {
        if (constants && placed.row.kind === 'const') {
          lines.push({ kind: 'label', id: `${network.id} constants`, text: 'Constants' });
          constants = false;
        }
        if (isShown) lines.push({ kind: 'row', place: rows.length, placed });
        rows.push(placed);
      }
    });
  }
  return { lines, rows };
}

export function lineKey(line: GridLine): string {
  if (line.kind === 'row') return `row ${line.placed.network.id} ${line.placed.row.key}`;
  if (line.kind === 'group') return `group ${line.group.id}`;
  return `${line.kind} ${'network' in line ? line.network.id : line.id}`;
}

/** The cases shown, each with its place among the user's own, which gives its colour. */
export interface ShownCase {
  each: Case;
  index: number;
}

const LEAST_NAME_WIDTH = 190;
const MOST_NAME_WIDTH = 460;
/** Padding, the buttons of the row, and the scroll bar. */
const BESIDE_NAME = 60;

/** Wide enough for the longest name of a node with its id. */
export function caseGridNameWidth(model: Model): number {
  const family = chartFontFamily();
  const widths = model.networks.flatMap(({ nodes }) =>
    nodes.map(({ id, name }) => {
      const ownId = id === name ? 0 : 8 + textWidth(id, `10.5px ${family}`);
      return textWidth(name, `550 12.5px ${family}`) + ownId;
    }),
  );
  const widest = widths.reduce((most, width) => Math.max(most, width), 0);
  return Math.min(MOST_NAME_WIDTH, Math.max(LEAST_NAME_WIDTH, Math.round(widest + BESIDE_NAME)));
}
