import type { ReportedInput, SensitivityReport } from './sensitivityTypes';

/** The report with the network behind the name of each input that shares it with one of another network. */
export function withDistinctInputs(
  report: SensitivityReport,
  netName: (networkId: string) => string,
): SensitivityReport {
  const { tornadoGraphs, sensitivityCurves, tables, mutualInformation } = report;
  const bars = tornadoGraphs?.flatMap(({ graphBars }) => graphBars) ?? [];
  const networks = new Map<string, Set<string>>();
  for (const input of [
    ...bars,
    ...(sensitivityCurves ?? []),
    ...(tables ?? []),
    ...(mutualInformation ?? []),
  ]) {
    const { sensitivityName: name = '', sensitivityNetwork: network = '' } = input;
    networks.set(name, (networks.get(name) ?? new Set()).add(network));
  }
  const named = <Input extends ReportedInput>(input: Input): Input => {
    const { sensitivityName: name, sensitivityNetwork: network } = input;
    if (!name || !network || networks.get(name)!.size < 2) return input;
    return { ...input, sensitivityName: `${name} · ${netName(network)}` };
  };
  return {
    ...report,
    tornadoGraphs: tornadoGraphs?.map((graph) => ({ ...graph, graphBars: graph.graphBars.map(named) })),
    sensitivityCurves: sensitivityCurves?.map(named),
    tables: tables?.map(named),
    mutualInformation: mutualInformation?.map(named),
  };
}
