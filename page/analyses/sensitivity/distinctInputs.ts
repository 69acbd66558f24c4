/*
 * Adds the network's name to an input whose name also occurs in another network. The names are
 * compared with those in the user's networks and not just with the report, so a namesake that was
 * never ranked counts too. The report is copied, and lists it lacks stay undefined.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { ReportedInput, SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import { userNetworks } from '../../model/networks/ownedNetworks';

/** The report with the network behind the name of each input that shares it with a node of another network. */
export function withDistinctInputs(report: SensitivityReport, model: Model): SensitivityReport {
  const { tornadoGraphs, sensitivityCurves, tables, mutualInformation } = report;
  const networks = userNetworks(model).map(({ id, name, nodes }) => ({
    id,
    name: name || id,
    names: new Set(nodes.map((node) => node.name || node.id)),
  }));
  const named = <Input extends ReportedInput>(input: Input): Input => {
    const { sensitivityName: name = '', sensitivityNetwork } = input;
    // An input whose network isn't found keeps its name, since there is nothing to add.
    const own = networks.find(({ id }) => id === sensitivityNetwork);
    const isShared = networks.some((each) => each !== own && each.names.has(name));
    return own && isShared ? { ...input, sensitivityName: `${name} · ${own.name}` } : input;
  };
  return {
    ...report,
    tornadoGraphs: tornadoGraphs?.map((graph) => ({ ...graph, graphBars: graph.graphBars.map(named) })),
    sensitivityCurves: sensitivityCurves?.map(named),
    tables: tables?.map(named),
    mutualInformation: mutualInformation?.map(named),
  };
}
