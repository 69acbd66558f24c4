import { useMemo, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { alignElicitationParents, defaultElicitation } from '../../model/elicitation/elicitationRecord';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { asksEveryCase, isPartitionedRecord } from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { isContinuousFactor, predictionPointsAcross } from '../charts/answersAcrossFactor';
import { isNumericKind } from '../fit/answerVerdicts';
import { fitElicitation } from '../fit/elicitationClient';
import { fitRequest } from '../fit/fitRequest';
import { fitPartitioned } from '../fit/partitionedFit';
import { type ElicitationFitState, useElicitationFit } from '../fit/useElicitationFit';
import { hasOnlyDiscreteParents, isRootDiscrete } from '../record/answeredColumns';
import { askedReference } from '../record/elicitationParts';
import { answerKey, type ElicitationQuestion, referenceConfig } from '../record/questionCases';
import { planAllQuestions } from '../record/questionPlan';

/** What every part of a node's elicitation page reads and changes. */
export interface ElicitationSession {
  network: Network;
  node: Node;
  kind: ElicitationKind;
  /** As it is being edited; it may be ahead of the stored one. */
  record: ElicitationRecord;
  plan: ElicitationQuestion[];
  fitting: ElicitationFitState;
  /** The key of the question that the page is on. */
  selected: string | undefined;
  select(key: string): void;
  /** Goes to the question about a case, which joins the plan if it is not in it. */
  ask(config: ElicitationCase): void;
  /** Stores the record; the node's table stays. */
  commit(record: ElicitationRecord): void;
  /** Fits a record that is not stored yet. */
  draft(record: ElicitationRecord): void;
  /** The factor that answers are drawn across, and where the others are held. */
  drawFactor: string | undefined;
  drawContext: ElicitationCase;
  setDrawFactor(id: string): void;
  setDrawContext(config: ElicitationCase): void;
}

/** Each case of the node is a curve. */
export function hasCurves({ kind, record }: Pick<ElicitationSession, 'kind' | 'record'>): boolean {
  return isNumericKind(kind) && record.model.family !== 'function';
}

/** The fit predicts at so many cases at most. */
const MOST_PREDICTIONS = 120;

export function useElicitationSession(
  network: Network,
  node: Node,
  kind: ElicitationKind,
): ElicitationSession {
  const { record, draft } = useWorkingRecord(network, node);
  const [asked, setAsked] = useState<ElicitationCase[]>([]);
  const [selected, select] = useState<string>();
  const plan = useMemo(
    () => withAskedCases(planAllQuestions(network, node, record), record, asked),
    [network, node, record, asked],
  );

  const [chosenFactor, setDrawFactor] = useState<string>();
  const drawFactor = (
    record.parents.find(({ id }) => id === chosenFactor) ??
    record.parents.find(isContinuousFactor) ??
    record.parents[0]
  )?.id;
  const reference = askedReference(network, record);
  const referenceKey = answerKey(reference, record);
  const [held, setHeld] = useState({ referenceKey, config: reference });
  const drawContext = held.referenceKey === referenceKey ? held.config : reference;

  const drawKey = answerKey(drawContext, record);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the held case is told by its key
  const request = useMemo(() => {
    if (isRootDiscrete(network, node)) return undefined;
    const across = drawFactor ? predictionPointsAcross(network, record, drawFactor, drawContext) : [];
    const predictAt = [...across, ...plan.map(({ config }) => config)].slice(0, MOST_PREDICTIONS);
    return fitRequest(network, node, record, { predictAt, table: hasOnlyDiscreteParents(network, node) });
  }, [network, node, record, plan, drawFactor, drawKey]);
  const inParts = isPartitionedRecord(record) && !asksEveryCase(record);
  const fitting = useElicitationFit(request, undefined, (body, signal) =>
    inParts ? fitPartitioned(network, node, record, body, signal) : fitElicitation(body, signal),
  );

  return {
    network,
    node,
    kind,
    record,
    plan,
    fitting,
    selected,
    select,
    ask(config) {
      const asksFor = answerKey(config, record);
      if (!plan.some(({ key }) => key === asksFor)) setAsked([...asked, config]);
      select(asksFor);
    },
    commit(changed) {
      draft(changed);
      useModelStore.getState().setElicitation(node.id, changed, undefined, network.id);
    },
    draft,
    drawFactor,
    drawContext,
    setDrawFactor,
    setDrawContext: (config) => setHeld({ referenceKey, config }),
  };
}

/** The stored record, brought up to the node's parents, until it is edited; it starts anew when either changes. */
function useWorkingRecord(network: Network, node: Node) {
  const stored = node.configuration.table?.elicitation;
  const parents = nodeParents(network, node).map(({ id, configuration }) => [id, configuration.states]);
  const signature = JSON.stringify([network.id, node.id, parents]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rest of network and node doesn't matter
  const base = useMemo(
    () => alignElicitationParents(network, node, stored ?? defaultElicitation(network, node)),
    [stored, signature],
  );
  const [edited, setEdited] = useState({ base, record: base });
  // What is stored may come back by an undo: the edit that followed it then must not.
  if (edited.base !== base) setEdited({ base, record: base });
  return {
    record: edited.base === base ? edited.record : base,
    draft: (record: ElicitationRecord) => setEdited({ base, record }),
  };
}

/** The plan with the cases that the expert chose to be asked about. */
export function withAskedCases(
  plan: ElicitationQuestion[],
  record: ElicitationRecord,
  asked: ElicitationCase[],
): ElicitationQuestion[] {
  const questions = new Map(plan.map((question) => [question.key, question]));
  const reference = referenceConfig(record);
  for (const config of asked) {
    const key = answerKey(config, record);
    // A factor may have come since.
    if (questions.has(key) || record.parents.some(({ id }) => entryOf(config, id) === undefined)) continue;
    const moved = record.parents
      .map(({ id }) => id)
      .filter((id) => entryOf(config, id) !== entryOf(reference, id));
    questions.set(key, { key, config, role: 'check', moved });
  }
  return [...questions.values()];
}
