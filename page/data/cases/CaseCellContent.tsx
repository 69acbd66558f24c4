/*
 * Decides what one cell in the grid of cases shows, and gathers what its cells need to know of the
 * model. useCaseCellFacts builds a single facts object whose answers are worked out when a cell
 * first asks and then kept in Maps. CaseCellContent takes that object and passes the parts that
 * apply to an input for a constant, a result or an entry cell. For results, axis leads to
 * sharedAxis, which calls found again for each case, so both work from the same answers.
 */
import { useMemo } from 'react';
import type { Case, Model, Network, Node, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { NodeResult } from '../../../common/document/resultTypes';
import { refusedFindingStillCurrent } from '../../calculation/run/runOutcome';
import { closedEntry } from '../../inspector/observations/ObservationCell';
import { answerFor, hasCurrentAnswer } from '../../model/basis/resultBases';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';
import {
  type DbnView,
  inputValueAtStep,
  linkedStepResult,
  nodeResultAtStep,
  observedAtStep,
} from '../../model/dynamic/dbnNodeResults';
import { stepWithin } from '../../model/dynamic/shownStep';
import { useModelStore } from '../../model/store/modelStore';
import { automaticRange } from '../../widgets/charts/chartAxis';
import type { ChartFrame } from '../../widgets/charts/marginalChartScales';
import { chartPropsFromInput, nodeChartInput } from '../../widgets/charts/nodeChartInput';
import { CaseEntryCell } from './CaseEntryCell';
import { CaseCellValue, ConstantValueInput } from './CaseGridCells';
import type { PlacedRow } from './caseGridRows';

/** What cells need to know of the whole model, found once for all of them. */
interface CaseCellFacts {
  model: Model;
  /** Why a node takes no observations. */
  closed(network: Network, node: Node): string | undefined;
  /** What a calculation found of a node. */
  found(each: Case, network: Network, node: Node): Found;
  /** One value axis for a node in all cases, where several have a chart of it. */
  axis(network: Network, node: Node): ChartFrame | undefined;
  /** What the engine said against a node's observation, while it is the same. */
  refusal(caseId: string, network: Network, node: Node): string | undefined;
}

/**
 * With neither field set, the cell has nothing to show. Where an observation has entries, the cell
 * shows them and not the result.
 */
interface Found {
  result?: NodeResult;
  observation?: Pick<Observation, 'node' | 'entries'> | null;
}

/**
 * The Maps live and die with the memo: a change of the model, the particle setting, the refusal, a
 * step or a view starts an empty set, so no answer outlives what it was worked out from.
 */
export function useCaseCellFacts(): CaseCellFacts {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const refused = useModelStore((state) => state.refusedFinding);
  const steps = useModelStore((state) => state.dbnStepIndex);
  const views = useModelStore((state) => state.dbnView);
  return useMemo(() => {
    // Undefined is a real answer here, meaning that the node is open. That is why the Maps are
    // asked with has and not by looking at the value.
    const known = new Map<Node, string | undefined>();
    const atSteps = new Map<string, Found>();
    const axes = new Map<Node, ChartFrame | undefined>();
    const isCurrent = refused && refusedFindingStillCurrent(model, refused);
    // The object needs a name because axis hands it on to sharedAxis, which calls found on it.
    const facts: CaseCellFacts = {
      model,
      axis(network, node) {
        if (!axes.has(node)) axes.set(node, sharedAxis(facts, network, node));
        return axes.get(node);
      },
      closed(network, node) {
        if (!known.has(node)) known.set(node, closedEntry(model, network, node, particle)?.text);
        return known.get(node);
      },
      found(each, network, node) {
        // A static network needs two look-ups and isn't kept. A dynamic one costs more, and
        // foundAtStep makes a new observation object each time, which the comparison by identity
        // in CaseCellValue would take for a change; the Map returns the same object.
        if (!isDynamicNetwork(network))
          return {
            result: findObservationEntry(each.results, network.id, node.id),
            observation: findFindingEntry(each.observations, network.id, node.id),
          };
        // As JSON the three ids can't run together: "a" with "b,c" differs from "a,b" with "c",
        // which a plain join by commas would mix up.
        const key = JSON.stringify([each.id, network.id, node.id]);
        if (!atSteps.has(key)) {
          const place = {
            step: entryOf(steps, network.id) ?? 0,
            view: entryOf(views, network.id) as DbnView | undefined,
          };
          atSteps.set(key, foundAtStep(model, each, network, node, place));
        }
        return atSteps.get(key)!;
      },
      refusal: (caseId, network, node) =>
        isCurrent && refused.dataSet === caseId && refused.network === network.id && refused.node === node.id
          ? refused.message
          : undefined,
    };
    return facts;
  }, [model, particle, refused, steps, views]);
}

function sharedAxis({ model, found }: CaseCellFacts, network: Network, node: Node): ChartFrame | undefined {
  if (!isContinuousNode(node)) return undefined;
  // This goes through all cases of the model, without regard to columns that are hidden, so hiding
  // one doesn't shift the scale of the others. Observed cases are left out, as their cells show
  // text and no chart.
  const shown = model.dataSets.flatMap((each) => {
    const { result, observation } = found(each, network, node);
    const input =
      !observation?.entries.length && nodeChartInput(model, network, nodeInCase(network, node, each), result);
    return input ? [chartPropsFromInput(input)] : [];
  });
  // A single chart has no other to be compared with, so it gets no common frame.
  if (shown.length < 2) return undefined;
  // The first chart speaks for all: its log setting counts, and its range if it has one. Otherwise
  // the range is found from all the charts together.
  const [{ logX, range }] = shown;
  const [lo, hi] = range ?? automaticRange(shown, shown[0]);
  // An axis needs some length, so 3 to 3 gives none. A log scale can't reach zero: 0 to 10 stays
  // linear even where the chart asks for log, while 0.1 to 10 may be log.
  return hi > lo ? { lo, hi, log: logX && lo > 0 } : undefined;
}

/** A dynamic network shows the step that is chosen for it on the canvas. */
function foundAtStep(
  model: Model,
  each: Case,
  network: Network,
  node: Node,
  { step: chosen, view }: { step: number; view?: DbnView },
): Found {
  // This must come first: the answer is taken below without a test for its absence.
  if (!hasCurrentAnswer(model, network, each)) return {};
  const { result } = answerFor(network, each.id)!;
  const step = stepWithin(result, chosen);
  // What was observed at the step goes before an input value. The tests are for null and not for
  // falsy values, so an observed 0 counts as an observation and hides the result.
  const value = observedAtStep(result, node.id, step) ?? inputValueAtStep(model, network, node.id, step);
  if (value !== null) return { observation: { node: node.id, entries: [{ value }] } };
  // Lets linkedStepResult fetch results of other nodes, but from this same case.
  const resultOf = (id: string, source: string) => findObservationEntry(each.results, id, source);
  return {
    result:
      nodeResultAtStep(result, node.id, step, view) ??
      linkedStepResult(model, network.id, node.id, step, resultOf) ??
      undefined,
  };
}

interface CaseCellContentProps {
  placed: PlacedRow;
  each: Case;
  facts: CaseCellFacts;
  isResults: boolean;
}

export function CaseCellContent({ placed: { network, row }, each, facts, isResults }: CaseCellContentProps) {
  const { node } = row;
  // Constants are asked about before isResults, so they can be typed in both modes of the table.
  if (row.kind === 'const')
    return (
      <ConstantValueInput
        node={node}
        name={row.varName}
        defaultValue={row.def}
        each={each}
        networkId={network.id}
      />
    );
  if (isResults)
    return (
      <CaseCellValue
        model={facts.model}
        network={network}
        node={node}
        {...facts.found(each, network, node)}
        axis={facts.axis(network, node)}
        caseId={each.id}
      />
    );
  return (
    <CaseEntryCell
      network={network}
      node={node}
      each={each}
      closed={facts.closed(network, node)}
      refusal={facts.refusal(each.id, network, node)}
    />
  );
}
