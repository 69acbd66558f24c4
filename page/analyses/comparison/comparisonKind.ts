/*
 * Registers the model comparison as an analysis: how one is added, described in lists and computed
 * again. There are two modes, by the evidence of learning networks or by the observations of a
 * case, and settings.mode decides which engine label and which run apply. Adding tries the
 * learning networks first and the facts second. The subtitle and the hint both read the stored
 * report through favouredNetwork, so they agree on whether there is a clear winner.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { engineTitle, modelDefaultEngine } from '../../../common/document/engineChoice';
import { comparableNetworkIds } from '../../engine/constructs/comparableNetworks';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { newComparisonTitle, openOrCreateComparison } from '../../model/views/analysisOpeners';
import { ModelComparisonIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import type { ComparisonReport } from './comparisonReport';
import { compareNetworks } from './comparisonRun';
import { compareByFacts, factEngineMode } from './factComparison';
import { comparableByFacts, networksToCompare } from './factNetworks';
import { factQuestion } from './factQuestion';

export const comparisonKind = defineAnalysis({
  kind: 'modelComparison',
  title: 'Model comparison',
  word: 'Comparison',
  icon: ModelComparisonIcon,
  // Loaded on demand, so that listing this kind does not need the code of its page.
  page: async () => (await import('./ModelComparisonPage')).ModelComparisonPage,
  section: 'Learning networks',
  keywords:
    'compare models, compare networks, bayes factor, evidence, which model, competing explanations, averaging',
  namesNetworks: true,
  namesCase: true,
  // Gives the id of the comparison to open. An empty id becomes undefined, the same as when there
  // is nothing to compare, but only the latter shows the notice.
  add() {
    const { model, activeNetworkId, showNotice } = useModelStore.getState();
    const networkIds = comparableNetworkIds(model, activeNetworkId);
    if (networkIds.length >= 2) return openOrCreateComparison(networkIds) || undefined;
    if (comparableByFacts(model).length >= 2) return openOrCreateFactComparison() || undefined;
    showNotice(
      'Model comparison',
      'There are not yet two networks to compare. Add another one that explains the same, or use “Compare with” on the page of a data analysis to make its alternatives.',
    );
    return undefined;
  },
  subtitle(model, analysis) {
    const favoured = favouredNetwork(model, analysis);
    return favoured && `Favoured: ${favoured}`;
  },
  hint(model, analysis) {
    const favoured = favouredNetwork(model, analysis);
    if (favoured) return `favours ${favoured}`;
    // A report with a best network that got this far has no clear lead, or its network has no name
    // to show.
    return (analysis.data as ComparisonReport | undefined)?.bestNetwork
      ? 'no clear favourite'
      : 'not run yet';
  },
  // The evidence of learning networks always comes from particles.
  engineLabel: ({ settings }) => (settings.mode === 'facts' ? undefined : engineTitle('tpx')),
  engines: { tpx: 'results', dd: 'model' },
  // The two modes return different reports as data. By facts, the engine is read off the finished
  // report; otherwise it is always tpx.
  async recompute(run, analysis) {
    if (analysis.settings.mode === 'facts') {
      const report = await compareByFacts(run, factQuestion(run.model, analysis));
      return { data: report, engine: factEngineMode(report) };
    }
    const data = await compareNetworks({ ...run, calculates: false }, analysis);
    return { data, engine: 'tpx' };
  },
});

/** The id of a new comparison by the observations of the active case, or of one there that has not run yet. */
function openOrCreateFactComparison(): string {
  const { model, activeCaseId: dataSetId, addAnalysis } = useModelStore.getState();
  // Reuses a comparison only if it is for the same case, has not been computed and is not locked,
  // so that repeated adding does not pile up empty ones.
  const waiting = model.analyses?.find(
    ({ kind, settings, scope, computedAt, locked }) =>
      kind === 'modelComparison' &&
      settings.mode === 'facts' &&
      scope.dataSetId === dataSetId &&
      !computedAt &&
      !locked,
  );
  if (waiting) return waiting.id;
  const networkIds = networksToCompare(model, dataSetId);
  // The network ids and the case go into both scope and settings, and start out the same in each.
  return addAnalysis({
    kind: 'modelComparison',
    title: newComparisonTitle(model),
    scope: { networkId: '*', scopeNetworkIds: networkIds, dataSetId },
    settings: { mode: 'facts', networkIds, dataSetId },
    engine: modelDefaultEngine(model) === 'particle' ? 'tpx' : 'dd',
  });
}

/** A Bayes factor below this is barely worth mentioning. */
const LEAST_FACTOR = 3;

/** "Pumps (93.2%)"; nothing where the data don't tell it from another one. */
function favouredNetwork(model: Model, { data }: Analysis): string | undefined {
  // Data that has not been computed yet gives no candidates, and the function then ends with
  // undefined.
  const { candidates = [], bestNetwork } = (data ?? {}) as ComparisonReport;
  // The test for network keeps a candidate without one from matching a report that has no
  // bestNetwork.
  const best = candidates.find(({ network }) => network && network === bestNetwork);
  const name = networkById(model, bestNetwork)?.name;
  // Each rival must trail by a factor of 3 or more: 3 is clear, 2.9 is not. Because the comparison
  // is negated, a factor that is missing does not stand in the way.
  const isClear = candidates.every((each) => each === best || !(each.bfBestOverThis < LEAST_FACTOR));
  if (!best || !name || !isClear) return undefined;
  // With prior probabilities it need not be the most probable one.
  const likeliest = candidates.reduce(
    (found, each) => (each.posterior > found.posterior ? each : found),
    best,
  );
  // From 0.9995 on, one decimal could round up to 100.0, which would claim certainty; 0.932 gives
  // 93.2.
  const chance = likeliest.posterior >= 0.9995 ? '> 99.9' : (100 * likeliest.posterior).toFixed(1);
  const other =
    likeliest === best ? '' : ` by the data, ${networkById(model, likeliest.network)?.name} with the priors`;
  // The percentage belongs to the most probable network, which with priors may be the second one
  // named: "Pumps by the data, Valves with the priors (61.0%)".
  return `${name}${other} (${chance}%)`;
}
