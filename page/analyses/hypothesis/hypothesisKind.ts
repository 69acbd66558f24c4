/*
 * Defines hypothesis tests as an analysis: its titles and search words, the networks it can be
 * used on, its page and the way a result is made. `recompute` settles which network and case are
 * tested and passes them to `readHypothesis`; the report it returns becomes the `data` that
 * `subtitle` reads.
 */
import type { HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import { hypothesisTestNetworks } from '../../engine/figures/hypothesisNetworks';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { BalanceIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { readHypothesis } from './hypothesisRead';

export const hypothesisKind = defineAnalysis({
  kind: 'hypothesis',
  title: 'Hypothesis tests',
  word: 'Hypothesis test',
  icon: BalanceIcon,
  // The dynamic import keeps the page's code from being loaded until the page is asked for.
  page: async () => (await import('./HypothesisPage')).HypothesisPage,
  section: 'Learning networks',
  keywords:
    'hypothesis, test, groups differ, which is larger, p-value, classical, bayes factor, significance, learning',
  namesCase: true,
  networks: {
    list: hypothesisTestNetworks,
    verb: 'Test',
    header: 'Test a learning network',
    missing: {
      what: 'learning network',
      family: 'Learn from data',
      message:
        'Hypothesis tests ask questions of a learning network. Choose the kind of data you have; the network opens on example data you can replace.',
    },
  },
  subtitle(_, { data }) {
    // Without a result both fields are undefined, and so is the subtitle. A set labelled 'Rates'
    // with three parameters reads 'Rates (3)'.
    const { set, parameters }: Partial<HypothesisReport> = data ?? {};
    return set && (parameters ? `${set.label} (${parameters.length})` : set.label);
  },
  async recompute(run, analysis) {
    const { settings, scope } = analysis;
    const place = {
      networkId: settings.networkId ?? scope.networkId,
      caseId: analysisCaseId(analysis) ?? '',
    };
    return { data: await readHypothesis(run, place, settings), engine: 'tpx' };
  },
});
