/*
 * Brings a model or a case into the expected shape by copying it with its lists and records
 * replaced, without writing to the document passed in.
 */
import type { Case, Model } from '../../common/document/documentTypes';
import { Refusal } from '../work/refusal';
import { record, records } from './foreignRecords';

/** Every list and record that the shared rules for models expect; what has no id cannot be named and is refused. */
export function completeModel(document: Model): Model {
  // What isn't an array counts as an empty list, and a name that is missing or no text gives way
  // to the id.
  const named = <T extends { id: string; name?: string }>(items: T[], what: string) =>
    (Array.isArray(items) ? items : []).map((item) => {
      // With the optional chaining, a null entry ends in this refusal too, not in a TypeError.
      if (typeof item?.id !== 'string') throw new Refusal(`The model cannot be read: ${what} has no id.`);
      return { ...item, name: typeof item.name === 'string' ? item.name : item.id };
    });
  // Networks get their names first, since the refusal for a node quotes them.
  const networks = named(document.networks, 'a network').map((network) => ({
    ...network,
    nodes: named(network.nodes, `a node of “${network.name}”`),
    links: records(network.links),
    settings: record(network.settings),
  }));
  const settings = { ...record(document.settings), particle: record(document.settings?.particle) };
  const { links, dataTables, constructs } = document;
  return {
    ...document,
    networks,
    settings,
    links: records(links),
    dataTables: records(dataTables),
    constructs: records(constructs),
  };
}

/** The same for a case. */
export function completeCase(data: Case): Case {
  const { observations, interventions, results } = data;
  return {
    ...data,
    id: String(data.id ?? ''),
    observations: records(observations),
    interventions: records(interventions),
    results: records(results),
  };
}
