/*
 * Lays out a finished comparison from top to bottom: summary, estimates by network, the test for
 * one shared value, pairs, the largest, states and classical tests. Everything is taken from the
 * report, with gaps filled from the analysis settings or by defaults, so the page's unsaved
 * choices have no effect here. The level text, the file name and the Bayes factor sentence are
 * worked out once and handed to several sections, which keeps their wording the same.
 */
import { makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { AcrossReport, CredibleInterval } from '../../../common/routes/hypothesisRouteTypes';
import { InShortBox } from '../../calculation/results/InShortBox';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { useModelStore } from '../../model/store/modelStore';
import { figureText, intervalText } from '../../widgets/charts/figureFormats';
import { describeSharedValueBayesFactor } from '../hypothesis/bayesFactorTexts';
import { ClassicalSection } from '../hypothesis/ClassicalSection';
import { LargestSection } from '../hypothesis/LargestSection';
import { PairSections } from '../hypothesis/PairSections';
import { ParametersSection } from '../hypothesis/ParametersSection';
import { StatesSection } from './StatesSection';

const useStyles = makeStyles({ result: { display: 'flex', flexDirection: 'column', gap: '12px' } });

interface AcrossResultProps {
  analysis: AnalysisOf<'acrossNetworks'>;
  report: AcrossReport;
}

/** In which network the quantity is larger, and by how much. */
export function AcrossResult({ analysis, report }: AcrossResultProps) {
  const styles = useStyles();
  // The classical section starts closed, and whether it is open is not stored with the analysis.
  const [showsClassical, setShowsClassical] = useState(false);
  // Missing lists become empty ones, so the sections below can take them without a check of their
  // own.
  const { label, parameters = [], pairwise = [], largest = [], bayesOverall, exact, particles } = report;
  // The level the report was computed with comes first, then the one in the settings, then 0.95.
  const { credibleLevel = analysis.settings.credibleLevel ?? 0.95, spread, states, classical } = report;
  // Rounding hides floating-point remainders and leaves whole percents, so 0.95 reads 95%.
  const levelLabel = `${Math.round(100 * credibleLevel)}%`;
  const fileBase = `${label ?? 'quantity'}-across-networks`;
  // Stays undefined when the factor could not be had; its section then gives the reason as the
  // note and shows no sentence. The classical section gets the same text to set beside its own
  // test.
  const counterpart = bayesOverall?.available ? describeSharedValueBayesFactor(bayesOverall) : undefined;
  // Exact results take precedence over a particle count. With 20000 particles the text says
  // "20,000 or more"; with neither, the value is empty and is passed on as undefined.
  const basis = exact
    ? 'Exact: computed from the posteriors in closed form, not from particles.'
    : particles &&
      `Networks without a closed-form posterior are read from their particles (${particles.toLocaleString('en-GB')} or more).`;
  // Sections for optional parts appear only when the report has them, whereas the pairs and the
  // largest are rendered even with empty lists. A change of plot style is written straight to the
  // analysis settings, as it needs no new calculation.
  return (
    <div className={styles.result}>
      <InShortBox items={report.summary ?? []} />
      {parameters.length > 0 && (
        <ParametersSection
          title={`${label ?? 'The quantity'} by network`}
          of="network"
          {...{ parameters, levelLabel, fileBase }}
          basis={basis || undefined}
          style={analysis.settings.plotStyle}
          onStyle={(plotStyle) => useModelStore.getState().updateAnalysisSettings(analysis.id, { plotStyle })}
        />
      )}
      {bayesOverall && (
        <AnalysisSection
          title="Do they share one value?"
          note={
            bayesOverall.available
              ? 'A different value in each network against one value for all of them - the Bayes factor, from each network’s posterior and prior (one shared value has evidence proportional to the integral of the product of the posteriors, against that of the priors). Above 1 favours different values, below 1 one shared value. The Bayesian counterpart of the classical overall test.'
              : bayesOverall.why
          }
        >
          {counterpart && <b style={{ fontSize: 13, lineHeight: '20px' }}>{counterpart}</b>}
        </AnalysisSection>
      )}
      <PairSections
        of="network"
        {...{ parameters, levelLabel, fileBase, particles }}
        pairs={pairwise}
        factorBasis="“>” or “<”: the particles reach their limit; “≈”: approximate."
      />
      <LargestSection of="network" largest={largest} note={spread && spreadNote(spread, levelLabel)} />
      {states && (
        <StatesSection label={label ?? 'the node'} states={states} pairs={report.statePairs ?? []} />
      )}
      {classical && (
        <ClassicalSection
          of="network"
          tests={classical}
          isOpen={showsClassical}
          onToggle={setShowsClassical}
          counterpart={counterpart}
          pairs={pairwise}
        />
      )}
    </div>
  );
}

/**
 * The level text must be the one for the report's interval, because it labels the bounds in the
 * brackets.
 */
function spreadNote(spread: CredibleInterval, levelLabel: string) {
  return `The spread between the networks (the SD of their values) is about ${figureText(spread.median)} (${levelLabel}: ${intervalText(spread)}).`;
}
