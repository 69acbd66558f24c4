import type { DataTable, Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { timeTableOf } from '../document/timeTable';

/** The link serves one step of a dynamic network, counted from 1. */
export function isStepLink({ step }: Pick<NetworkLink, 'step'>): boolean {
  return Number.isFinite(step) && step! >= 1;
}

/** The row of the step that the link concerned was deleted. */
export function isLostStepLink({ step = 0 }: Pick<NetworkLink, 'step'>): boolean {
  return step < 0;
}

const UNITS = ['year', 'quarter', 'month', 'week', 'day', 'hour'];

/** What a step of the network is called, read from its time column's name. */
export function stepUnitWord({ dbn }: Pick<Network, 'dbn'>): string {
  const column = dbn?.timeColumn?.toLowerCase() ?? '';
  return UNITS.find((unit) => column.includes(unit)) ?? 'step';
}

/** "Week 12": with the unit before it, unless the time's own label begins with that. */
export function timeWithUnit(unit: string, label: string): string {
  return label.toLowerCase().startsWith(unit.toLowerCase()) ? label : `${unit} ${label}`;
}

/** The steps of the data and of the forecast. */
export function dynamicStepCount(model: Model, network: Network): number {
  const forecast = Math.max(0, Math.floor(network.dbn?.horizon ?? 0));
  return (timeTableOf(model, network)?.rows.length ?? 0) + forecast;
}

/** The time of a step of the data, such as "2024-01"; "+2 (forecast)" after them. */
export function stepLabel(model: Model, network: Network, step: number): string {
  return labelIn(timeTableOf(model, network), network, step);
}

export function dynamicStepList(model: Model, network: Network): { step: number; label: string }[] {
  const table = timeTableOf(model, network);
  return Array.from({ length: dynamicStepCount(model, network) }, (_, i) => ({
    step: i + 1,
    label: labelIn(table, network, i + 1),
  }));
}

function labelIn(table: DataTable | undefined, { dbn }: Network, step: number) {
  const dataSteps = table?.rows.length ?? 0;
  if (step > dataSteps) return `+${step - dataSteps} (forecast)`;
  const column = dbn?.timeColumn ? (table?.columns.indexOf(dbn.timeColumn) ?? -1) : -1;
  return table?.rows[step - 1]?.[column]?.trim() || String(step);
}
