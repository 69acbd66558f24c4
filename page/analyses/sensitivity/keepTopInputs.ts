import type {
  ReportedInput,
  SensitivityReport,
  TornadoBar,
} from '../../../common/routes/sensitivityReportTypes';
import { KEY_SEP } from '../particles/particleScope';

/** The report with its strongest inputs only: those with the widest bars, else the first ones of the ranking. */
export function keepTopInputs(report: SensitivityReport, count: number): SensitivityReport {
  const { tornadoGraphs = [], mutualInformation = [], sensitivityCurves, tables } = report;
  const bars = widestFirst(tornadoGraphs[0]?.graphBars ?? []);
  if (count >= Math.max(bars.length, mutualInformation.length)) return report;
  const chosen = new Set((bars.length ? bars : mutualInformation).slice(0, count).map(inputKey));
  const isChosen = (input: ReportedInput) => chosen.has(inputKey(input));
  return {
    ...report,
    ...(report.mutualInformation && { mutualInformation: mutualInformation.slice(0, count) }),
    ...(report.tornadoGraphs && {
      tornadoGraphs: tornadoGraphs.map((graph) => ({
        ...graph,
        graphBars: widestFirst(graph.graphBars).slice(0, count),
      })),
    }),
    ...(sensitivityCurves && { sensitivityCurves: sensitivityCurves.filter(isChosen) }),
    ...(tables && { tables: tables.filter(isChosen) }),
  };
}

export function widestFirst(bars: readonly TornadoBar[]): TornadoBar[] {
  return bars.toSorted((a, b) => (b.diff ?? 0) - (a.diff ?? 0));
}

/** One input has the same key in all lists of a report. */
export function inputKey({ sensitivityNetwork = '', sensitivityNode = '' }: ReportedInput): string {
  return sensitivityNetwork + KEY_SEP + sensitivityNode;
}
