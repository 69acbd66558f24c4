/*
 * Lays out a stored hypothesis result, from the summary down to the classical tests. It runs no
 * test itself: it derives the level label, the file name and the texts on what the figures rest
 * on, then passes parts of `data` to the sections. Several sections are left out when their data
 * are absent or the network is no regression, so one layout serves different kinds of network.
 * Choices of view, such as the plot style, are written to the settings of the analysis and come
 * back from there as props.
 */
import { Link, makeStyles } from '@fluentui/react-components';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { InShortBox } from '../../calculation/results/InShortBox';
import { missingParticleValuesText } from '../../engine/figures/figureTexts';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import { openAnalysisOfNetwork } from '../../model/views/analysisOpeners';
import { FitVerdict } from '../blocks/FitVerdict';
import { describeStructureBayesFactor } from './bayesFactorTexts';
import { ClassicalSection } from './ClassicalSection';
import type { HypothesisData } from './hypothesisRead';
import { LargestSection } from './LargestSection';
import { PairSections } from './PairSections';
import { ParametersSection } from './ParametersSection';
import { PopulationFigures } from './PopulationFigures';
import { AgainstZeroSection, AnyRegressorSection, LeftOutStrip } from './RegressionSections';
import { SimplerNetworkSection } from './SimplerNetworkSection';
import { ThresholdsSection } from './ThresholdsSection';
import { useRegressionActions } from './useRegressionActions';

const useStyles = makeStyles({ result: { display: 'flex', flexDirection: 'column', gap: '12px' } });

interface HypothesisResultProps {
  analysis: AnalysisOf<'hypothesis'>;
  networkId: string;
  data: HypothesisData;
  /**
   * The state lives in the page, so the switch among the controls and the toggle of the section
   * stay in step.
   */
  classical: { isOn: boolean; onChange(on: boolean): void };
}

/** The answers about a network's parameters, the shortest first. */
export function HypothesisResult({ analysis, networkId, data, classical }: HypothesisResultProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const actions = useRegressionActions(networkId);
  // Taken from the store without subscribing, which is enough for an action that is called and not
  // rendered.
  const { updateAnalysisSettings } = useModelStore.getState();
  // A result may lack these. Empty lists let the sections take them without checks, while
  // `population`, `bayesOverall` and `ppc` stay undefined and are tested before use.
  const { parameters = [], pairwise = [], thresholds = [], population, bayesOverall, ppc } = data;
  // The level recorded in the result comes first, since the labels must describe the intervals
  // that are shown. The settings and then 0.95 stand in only if the result names none.
  const { credibleLevel = analysis.settings.credibleLevel ?? 0.95 } = data;
  // At most one decimal, without a trailing zero: 0.95 becomes "95.0", then 95 and "95%", while
  // 0.975 gives "97.5%". Rounding also removes floating-point noise, as 100 * 0.57 is
  // 56.99999999999999 but reads "57%".
  const levelLabel = `${Number((100 * credibleLevel).toFixed(1))}%`;
  const network = networkById(model, networkId);
  // `||` also catches an empty name, which would otherwise make a file name that starts with a
  // hyphen.
  const fileBase = `${network?.name || 'network'}-hypothesis`;
  const construct = constructOfNetwork(model, networkId);
  // The check of the kind is what justifies the cast, so the two belong together. For other kinds
  // `spec` and `regression` are undefined, which leaves out the strip of left-out regressors and
  // the section on any regressor.
  const spec = construct?.kind === 'glm' ? (construct.spec as GlmSpec) : undefined;
  const regression = spec && { spec, actions };
  // One parameter that is not exact is enough to cite particles for the whole section. `every` is
  // true for an empty list too, but the page shows a result only when it has parameters.
  const isExact = parameters.every(({ exact }) => exact);
  // A node that is not found, or has no name, appears by its id.
  const missing = missingParticleValuesText(
    data,
    (id) => network?.nodes.find((node) => node.id === id)?.name || id,
  );
  // The fit verdict stands above the tests, as a network that misses part of the data puts them in
  // doubt. The pairs are called all exact only if each one is exact and none has `bfDifferApprox`;
  // a single exception switches to the text about particles and prior draws.
  return (
    <div className={styles.result}>
      <InShortBox items={data.summary ?? []} />
      {ppc && (
        <FitVerdict verdict={ppc} isAside>
          {!ppc.fits && ' The tests below are of a network that misses part of the data.'}{' '}
          <Link
            inline
            as="button"
            style={{ fontSize: 'inherit' }}
            onClick={() => openAnalysisOfNetwork('dataFit', networkId)}
          >
            Data and fit plots
          </Link>
        </FitVerdict>
      )}
      <SampledNote {...data} />
      {regression && <LeftOutStrip {...regression} />}
      <AgainstZeroSection {...{ parameters, levelLabel, regression }} />
      <ParametersSection
        title={data.set?.label ?? 'Parameters'}
        of="parameter"
        {...{ parameters, levelLabel, fileBase }}
        overall={data.overall}
        basis={
          isExact
            ? 'Exact: computed from the posteriors, not from particles.'
            : `From ${(data.particles ?? 0).toLocaleString('en-GB')} particles.`
        }
        style={analysis.settings.plotStyle}
        onStyle={(plotStyle) => updateAnalysisSettings(analysis.id, { plotStyle })}
        showWeights={analysis.settings.showWeights}
        onShowWeights={(showWeights) => updateAnalysisSettings(analysis.id, { showWeights })}
        aside={
          (population || thresholds.length > 0) && (
            <>
              {population && (
                <PopulationFigures
                  population={population}
                  levelLabel={levelLabel}
                  unit={construct?.kind === 'betaBinomial' ? 'trials' : 'events'}
                />
              )}
              <ThresholdsSection answers={thresholds} particles={data.particles} />
            </>
          )
        }
      />
      {missing && <MutedText>{missing}</MutedText>}
      {bayesOverall && (
        <SimplerNetworkSection
          factor={bayesOverall}
          busy={actions.busy}
          onCompare={() => actions.compare('Compare with', 'pooling')}
        />
      )}
      {!!spec?.covariates.length && parameters.some(({ pPositive }) => pPositive !== undefined) && (
        <AnyRegressorSection actions={actions} />
      )}
      <PairSections
        of="parameter"
        {...{ parameters, levelLabel, fileBase }}
        pairs={pairwise}
        particles={data.particles}
        factorBasis={
          pairwise.every(({ exact, bfDifferApprox }) => exact && !bfDifferApprox)
            ? 'All exact, from the closed-form posteriors and the network’s prior.'
            : `“>” or “<”: the particles reach their limit; “≈”: approximate. From ${(data.priorDraws ?? 0).toLocaleString('en-GB')} prior draws.`
        }
      />
      <LargestSection of="parameter" largest={data.largest ?? []} />
      {data.bayesFactorsUnavailable && <MutedText>{data.bayesFactorsUnavailable}</MutedText>}
      {data.classical && (
        <ClassicalSection
          of="parameter"
          tests={data.classical}
          isOpen={classical.isOn}
          onToggle={classical.onChange}
          counterpart={bayesOverall?.available ? describeStructureBayesFactor(bayesOverall) : undefined}
          parameters={parameters}
          pairs={pairwise}
        />
      )}
    </div>
  );
}

/** Where the engine knows no joint law of the parameters. */
function SampledNote({ noExactJoint, sampledNoExactJoint, noExactJointMessage }: HypothesisData) {
  // Checked before `noExactJoint`, so a result with both flags says that the comparisons were
  // sampled and not that they are absent. A message from the result replaces only the words after
  // the bold text.
  if (sampledNoExactJoint)
    return (
      <div>
        <b>Comparisons sampled (no exact joint):</b>{' '}
        {noExactJointMessage ?? 'these parameters have no exact joint.'}
      </div>
    );
  if (!noExactJoint) return null;
  // Here there are no draws to fall back on either, so the note explains why comparisons are
  // absent, not how they were made.
  return (
    <div>
      {noExactJointMessage ??
        'No exact joint for these parameters, and no draws to read the comparisons from.'}
    </div>
  );
}
