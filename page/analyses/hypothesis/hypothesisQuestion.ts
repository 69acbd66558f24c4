import type { HypothesisThreshold } from '../../../common/routes/analysisRouteTypes';
import type { HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import { typedNumber } from '../../kit/text/typedNumber';
import { isSameData } from '../../model/basis/digests';
import { useFollowed } from '../../widgets/useFollowed';
import type { HypothesisSettings } from './hypothesisSettings';

/** A threshold as it is typed. */
export interface ThresholdText extends Omit<HypothesisThreshold, 'value'> {
  text: string;
}

/** What is asked on the page. It is stored with a result only. */
export interface HypothesisQuestion {
  /** In per cent. */
  level: string;
  thresholds: readonly ThresholdText[];
  /** Asks whether parameters are practically the same, and how small a difference that is. */
  hasMargin: boolean;
  margin: string;
  parameterSet?: string;
  interceptTest: boolean;
  /** The nodes to compare, where any can be. */
  nodes: readonly string[];
}

const USUAL_MARGIN = 0.05;

export function questionOf({
  credibleLevel = 0.95,
  thresholds = [],
  equivalence,
  parameterSet,
  interceptTest = false,
  set,
}: HypothesisSettings): HypothesisQuestion {
  return {
    level: String(Number((100 * credibleLevel).toFixed(1))),
    thresholds: thresholds.map(({ value, ...which }) => ({ ...which, text: String(value) })),
    hasMargin: !!equivalence,
    margin: String(equivalence?.delta ?? USUAL_MARGIN),
    parameterSet,
    interceptTest,
    nodes: set?.nodes ?? [],
  };
}

/** The credible level as a share; nothing while the text is none between 50 and 100 per cent. */
export function credibleLevelOf({ level }: Pick<HypothesisQuestion, 'level'>): number | undefined {
  const share = (typedNumber(level) ?? 0) / 100;
  return share > 0.5 && share < 1 ? Number(share.toPrecision(12)) : undefined;
}

/** The difference that is too small to matter; nothing while the text is no number above 0. */
export function marginOf({ margin }: Pick<HypothesisQuestion, 'margin'>): number | undefined {
  const delta = typedNumber(margin) ?? 0;
  return delta > 0 ? delta : undefined;
}

/** The question as it is asked and stored. What is not typed to its end is left out. */
export function settingsOfQuestion(question: HypothesisQuestion): HypothesisSettings {
  const { thresholds, hasMargin, parameterSet, interceptTest, nodes } = question;
  const delta = marginOf(question);
  return {
    credibleLevel: credibleLevelOf(question) ?? 0.95,
    thresholds: thresholds.flatMap(({ text, ...which }) => {
      const value = typedNumber(text);
      return value === undefined ? [] : [{ ...which, value }];
    }),
    equivalence: hasMargin && delta ? { delta } : null,
    parameterSet,
    interceptTest: interceptTest || undefined,
    // Without nodes a learned network is asked about its own parameters again.
    set: nodes.length ? { nodes: [...nodes] } : null,
  };
}

/** Whether a result with these settings answers the question. */
export function isSameQuestion(question: HypothesisQuestion, stored: HypothesisSettings): boolean {
  return isSameData(settingsOfQuestion(question), settingsOfQuestion(questionOf(stored)));
}

/** The question of a page, without what the last result shows to be gone. */
export function useHypothesisQuestion(
  settings: HypothesisSettings,
  { parameters, parameterSets }: HypothesisReport,
  networkId: string,
) {
  const [typed, setTyped] = useFollowed(
    () => questionOf(settings),
    (before, { nodeId }) => ({
      ...before,
      thresholds: before.thresholds.map((each) => ({ ...each, node: nodeId(networkId, each.node) })),
      nodes: before.nodes.map((node) => nodeId(networkId, node)),
    }),
  );
  const isThere = ({ node }: ThresholdText) => !parameters || parameters.some((each) => each.node === node);
  const isOffered = !parameterSets || parameterSets.some(({ id }) => id === typed.parameterSet);
  const question: HypothesisQuestion = {
    ...typed,
    thresholds: typed.thresholds.filter(isThere),
    parameterSet: isOffered ? typed.parameterSet : undefined,
  };
  const change = (changed: Partial<HypothesisQuestion>) => setTyped({ ...question, ...changed });
  return { question, change };
}
