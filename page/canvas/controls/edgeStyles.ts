/*
 * Lists the ways to draw links in one table, EDGE_STYLES, from which the lookups below take icon,
 * label and successor. Its order is also the order of cycling, so moving an entry changes both the
 * menu and what comes next.
 */
import { ArrowRoutingRegular, FlowRegular, type FluentIcon, LineRegular } from '@fluentui/react-icons';
import type { AppSettings } from '../../model/storage/appSettings';

type EdgeStyle = AppSettings['edgeStyle'];

/** How links are drawn, in menu order. */
export const EDGE_STYLES: { value: EdgeStyle; label: string; icon: FluentIcon; hint: string }[] = [
  {
    value: 'straight',
    label: 'Straight',
    icon: LineRegular,
    hint: 'Straight lines between nodes — simplest, best on small networks',
  },
  {
    value: 'orthogonal',
    label: 'Orthogonal',
    icon: ArrowRoutingRegular,
    hint: 'Right-angled routes that bend around other nodes',
  },
  { value: 'organic', label: 'Organic', icon: FlowRegular, hint: 'Flowing curved connectors' },
];

/**
 * A style that is not in the table gets the icon of 'orthogonal', as it gets its label below.
 */
export function edgeStyleIcon(style: string): FluentIcon {
  return EDGE_STYLES.find(({ value }) => value === style)?.icon ?? ArrowRoutingRegular;
}

export function edgeStyleLabel(style: string): string {
  return EDGE_STYLES.find(({ value }) => value === style)?.label ?? 'Orthogonal';
}

/** The one after it in the menu, and the first again after the last. */
export function nextEdgeStyle(style: string): EdgeStyle {
  // An unknown style gives -1, so the first entry follows it; after 'organic', at 2, comes 3 % 3 =
  // 0, 'straight'.
  const position = EDGE_STYLES.findIndex(({ value }) => value === style);
  return EDGE_STYLES[(position + 1) % EDGE_STYLES.length].value;
}
