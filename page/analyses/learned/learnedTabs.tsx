/*
 * Decides which tabs a learned network is shown with and supplies the body of each. One function
 * puts the list together from constants: some tabs are fixed, the others depend on the kind of
 * construct or on whether an analysis definition accepts the network. Bodies receive just the
 * construct and the network id, and those that need the model read it from the store themselves.
 * The list can therefore be computed from a plain model, outside of rendering.
 */
import type { ComponentType } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { HYPOTHESIS_KINDS, hypothesisNeedsParticleNote } from '../../engine/figures/hypothesisNetworks';
import { MutedText } from '../../kit/text/MutedText';
import { FittedModelSection } from '../../learning/results/FittedModelSection';
import { ParameterTable } from '../../learning/results/ParameterTable';
import { generatedNetworksOf } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { AnalysisOfKindPage } from '../AnalysisOfKindPage';
import { analysisDefinition } from '../catalogue/analysisKinds';
import { CompareWithBar } from '../comparison/CompareWithBar';
import { BuildNotes } from '../generated/BuildNotes';
import { GeneratedNetworkView } from '../generated/GeneratedNetworkView';
import { LearningDataTab } from './LearningDataTab';
import { PredictForControl } from './PredictForControl';

interface TabBodyProps {
  construct: LearningConstruct;
  networkId: string;
}

interface LearnedTab {
  id: string;
  label: string;
  tip: string;
  Body: ComponentType<TabBodyProps>;
  /** It has a button of its own that calculates the network too. */
  calculates?: true;
}

/** What there is to see of a learned network. Analyses of it have a tab when their kind takes the network. */
export function learnedTabs(model: Model, { kind }: LearningConstruct, networkId: string): LearnedTab[] {
  // False for a kind that has no definition, for one whose definition does not list networks, and
  // for one whose list lacks this network.
  const takes = (analysisKind: string) =>
    !!analysisDefinition(analysisKind)
      ?.networks?.list(model)
      .some(({ id }) => id === networkId);
  // When there is a note, it takes the place of the tests and also becomes the tip of their tab.
  const particleNote = hypothesisNeedsParticleNote(model, networkId);
  // Tests go by the kind of construct instead of by the list of networks a definition takes.
  const hasTests = !!analysisDefinition('hypothesis') && HYPOTHESIS_KINDS.includes(kind);
  // The order here is the order of the tabs. The replaced tests tab is a copy that keeps its id,
  // so it remains the same tab to whoever selects by id; calculates is unset because a note has no
  // button of its own.
  return [
    RESULTS,
    DATA,
    ...(takes('dataFit') ? [CHECKS] : []),
    ...(hasTests
      ? [particleNote ? { ...TESTS, tip: particleNote, Body: ParticleNote, calculates: undefined } : TESTS]
      : []),
    ...(takes('timeSeries') ? [FORECAST] : []),
    ...(analysisDefinition('modelComparison') ? [COMPARE] : []),
    NETWORK,
  ];
}

const RESULTS: LearnedTab = {
  id: 'results',
  label: 'Results',
  tip: 'What the analysis learned: each parameter’s posterior, the population and the predictions.',
  // The key on PredictForControl ties typed text to one construct: moving to another construct
  // with the same current value would otherwise keep the text.
  Body: ({ construct }) => (
    <>
      <FittedModelSection construct={construct} />
      <BuildNotes notes={construct.buildNotes} />
      <PredictForControl key={construct.id} construct={construct} />
      <ParameterTable rec={construct} />
    </>
  ),
};

const DATA: LearnedTab = {
  id: 'data',
  label: 'Data',
  tip: 'The data set this analysis learns from, and how it reads it.',
  // Keyed by construct so that local state of the tab is not carried over to another one.
  Body: ({ construct }) => <LearningDataTab key={construct.id} construct={construct} />,
};

const CHECKS: LearnedTab = {
  id: 'checks',
  label: 'Checks',
  tip: 'Whether the calculated analysis could have produced the data: Q-Q plots, posterior predictive checks, values in the far tail.',
  Body: ofKind('dataFit'),
  calculates: true,
};

const TESTS: LearnedTab = {
  id: 'tests',
  label: 'Tests',
  tip: 'Hypothesis tests on what the analysis learned: which group is larger and by how much, above or below a value, classical tests beside them.',
  Body: ofKind('hypothesis'),
  calculates: true,
};

const FORECAST: LearnedTab = {
  id: 'forecast',
  label: 'Forecast',
  tip: 'The series with its level and the forecasts beyond it, in bands.',
  Body: ofKind('timeSeries'),
  calculates: true,
};

const COMPARE: LearnedTab = {
  id: 'compare',
  label: 'Compare',
  tip: 'Compare this analysis with others on the same data: which the data favour.',
  Body: ({ networkId }) => <CompareWithBar networkId={networkId} />,
};

const NETWORK: LearnedTab = {
  id: 'network',
  label: 'Network',
  tip: 'The Bayesian network behind this analysis, read-only. Add to my model gives you your own copy to edit and link.',
  Body: ({ networkId }) => {
    const model = useModelStore((state) => state.model);
    // Networks generated for this one are found under the source "net:" plus its id. If there are
    // none, the network itself is shown.
    const owned = generatedNetworksOf(model, `net:${networkId}`).map(({ id }) => id);
    return <GeneratedNetworkView ids={owned.length ? owned : [networkId]} />;
  },
};

/**
 * Has to stay a function declaration: the constants above call it while the module loads, which
 * works because declarations are hoisted.
 */
function ofKind(kind: string): LearnedTab['Body'] {
  // Each call makes a new component type, which React would mount afresh. It is called once per
  // constant, so the types stay the same between renders. The definition is looked up on
  // rendering, not while the module loads.
  return ({ networkId }) => {
    const definition = analysisDefinition(kind);
    return definition && <AnalysisOfKindPage definition={definition} networkId={networkId} />;
  };
}

/**
 * Bodies are not handed the note, so it is asked for again; reading the model from the store keeps
 * the text up to date.
 */
function ParticleNote({ networkId }: TabBodyProps) {
  const model = useModelStore((state) => state.model);
  return <MutedText>{hypothesisNeedsParticleNote(model, networkId)}</MutedText>;
}
