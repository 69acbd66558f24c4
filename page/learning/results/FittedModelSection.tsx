/*
 * Shows what a network has learned in words, formulas and tables, and lets the user choose the
 * scale, fold the tables and switch the classical fit on or off. The description and the classical
 * answer arrive in their own time, and each arrival leads to a new summary. Words, formulas,
 * tables, notes and the copied numbers all read that one summary, so they agree with each other.
 * Until an answer is there, the summary is built without it.
 */
import { makeStyles, Radio, RadioGroup, Switch } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { withMinusSigns } from '../../../common/text/minusSign';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { FoldButton } from '../../kit/controls/FoldButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { formatParameterNumber } from '../../kit/text/displayNumbers';
import { useModelStore } from '../../model/store/modelStore';
import { isFitSectionOpen, rememberFitSection } from './closedFitSections';
import { requestClassicalFit, requestConstructDescription, usePromisedValue } from './constructAnswers';
import { FittedModelNotes } from './FittedModelNotes';
import { FittedLevelsTable, FittedTermsTable } from './FittedTables';
import type { FittedModelSummary } from './fittedModel';
import { fittedEquationText, fittedModelTsv } from './fittedModelText';
import { type CoefficientScale, regressionSummary } from './fittedRegression';
import { coefficientAxis } from './IntervalMark';

const useStyles = makeStyles({
  section: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 14px', minHeight: '28px' },
  title: { fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  end: { marginLeft: 'auto' },
  words: { fontSize: '13px', lineHeight: '18px' },
  formulas: {
    overflowX: 'auto',
    padding: '8px 12px',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '11px',
    lineHeight: '18px',
    whiteSpace: 'pre-wrap',
  },
  note: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
});

/** The model that a network has learned, in words, equations and figures, with the classical fit beside it. */
export function FittedModelSection({ construct }: { construct: LearningConstruct }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // Undefined until the user picks a scale, which is how the memo below tells a default from a
  // wish.
  const [chosen, setScale] = useState<CoefficientScale>();
  const [showsClassical, setShowsClassical] = useState(true);
  const description = usePromisedValue(construct, requestConstructDescription)?.answer;
  const fit = usePromisedValue(construct, requestClassicalFit);
  // Switching off takes the fit out of the summary itself, and so out of the tables and the copied
  // numbers too. False, null and a missing answer all end up as undefined.
  const classical = (showsClassical && fit?.answer) || undefined;
  // Worked out again when the model, the construct, the chosen scale or an answer changes, but not
  // when the tables are folded.
  const { scale, summary } = useMemo(() => {
    const answers = {
      standardisation: description?.standardisation,
      priors: description?.priors,
      classical,
    };
    const summaryOn = (scale: CoefficientScale) => ({
      scale,
      summary: regressionSummary(model, construct, scale, answers),
    });
    const first = summaryOn(chosen ?? 'original');
    // A network with a node for each row has its figures on the scale that it was built on, and only there.
    const isBlank = !chosen && first.summary?.calculated && first.summary.scaleUnavailable;
    // A choice by the user is kept: whoever picks the original scale stays on it, and scaleNotes
    // then says why numbers are missing. The scale returned is the one in use, so the radio
    // buttons follow the fallback as well.
    return isBlank ? summaryOn('standardised') : first;
  }, [model, construct, chosen, description, classical]);
  // The model's id is part of the key, so that equal network ids in two models do not share a
  // state. The construct's own id serves where no network is named. This hook has to run before
  // the early return, since React needs the same hooks in each render.
  const [open, toggle] = useOpenSection(`${model.id ?? ''}:${construct.network ?? construct.id}`);
  if (!summary) return null;
  // Both tables get this same object, which keeps their columns alike. The standardised scale does
  // not ensure an axis, as coefficientAxis gives none when no interval is known.
  const columns = {
    // On the original scale each coefficient has a unit of its own.
    axis: scale === 'standardised' ? coefficientAxis(summary) : undefined,
    ratio: summary.ratio,
    classical: hasClassicalFigures(summary),
    seComing: summary.seComing,
  };
  // The switch is there while the classical answer is awaited and goes only when that answer is
  // null. The scale buttons are left out for a network that has lines in place of equations, and
  // are disabled where the scale is not stated. The notes get "asked" while nothing has come back
  // and undefined when the switch is off, two cases that ClassicalNote treats differently.
  return (
    <section className={styles.section} data-fitted-model="">
      <div className={styles.head}>
        <span className={styles.title}>
          <FoldButton open={open} onToggle={toggle}>
            Fitted model
          </FoldButton>
        </span>
        {fit?.answer !== null && (
          <AppTooltip
            content="The classical (maximum-likelihood) fit beside the Bayesian one: each term's estimate, standard error and 95% confidence interval, and the fit's deviance and AIC."
            relationship="description"
          >
            <Switch
              label="Classical fit"
              checked={showsClassical}
              onChange={(_, { checked }) => setShowsClassical(checked)}
            />
          </AppTooltip>
        )}
        {!summary.lines && (
          <RadioGroup
            layout="horizontal"
            aria-label="Scale of the numbers"
            disabled={summary.scaleUnstated}
            value={scale}
            onChange={(_, { value }) => setScale(value as CoefficientScale)}
          >
            <Radio value="original" label="Original scale" />
            <Radio value="standardised" label="Standardised scale" />
          </RadioGroup>
        )}
        <span className={styles.end}>
          <CopyTsvButton
            what="the fitted model"
            tip="Copy the fitted model's numbers as a table"
            tsv={() => fittedModelTsv(summary)}
          />
        </span>
      </div>
      <div className={styles.words}>{summary.words}</div>
      <Formulas summary={summary} />
      {summary.prediction && (
        <div className={styles.words} data-fitted-predictive="">
          {summary.prediction}
        </div>
      )}
      {scaleNotes(summary, scale).map((text) => (
        <div key={text} className={styles.note}>
          {text}
        </div>
      ))}
      {open && (
        <>
          <FittedTermsTable summary={summary} columns={columns} />
          <FittedLevelsTable summary={summary} columns={columns} />
        </>
      )}
      <FittedModelNotes
        construct={construct}
        summary={summary}
        fit={showsClassical ? (fit ?? 'asked') : undefined}
      />
    </section>
  );
}

/** Whether the tables are shown, which is kept for each network. */
function useOpenSection(key: string): [open: boolean, toggle: () => void] {
  const [held, setHeld] = useState<{ key: string; open: boolean }>();
  // The held state counts only for the key it was set under. After a toggle on network A, a change
  // to network B finds another key and reads what is remembered for B, so no effect is needed to
  // reset the state.
  const open = held?.key === key ? held.open : isFitSectionOpen(key);
  // Both writes are needed: the remembered value is what a later mount reads, and the state makes
  // this one render again.
  const toggle = () => {
    rememberFitSection(key, !open);
    setHeld({ key, open: !open });
  };
  return [open, toggle];
}

function hasClassicalFigures({ classical, terms, factors }: FittedModelSummary) {
  // One term or level with classical figures is enough to open the three columns for both tables.
  // Extra parameters and the spreads of factors are not looked at.
  const shown = [...terms, ...factors.flatMap(({ levels }) => levels)];
  return !!classical && shown.some((term) => term.classical);
}

function Formulas({ summary: { lines, equations } }: { summary: FittedModelSummary }) {
  const styles = useStyles();
  // An empty list is not the same as a missing one. Without lines the equations are written out
  // below; with an empty list there is nothing to write, and the reader is told so.
  if (lines && !lines.length)
    return (
      <div className={styles.note} data-fitted-no-lines="">
        The engine does not write this kind of model's equations yet; its parameters are below.
      </div>
    );
  // Lines win over equations where both exist. Only the equations carry the data-fitted-equation
  // attribute, because React leaves out an attribute whose value is undefined.
  const texts =
    lines?.map(withMinusSigns) ??
    equations.map(({ lhs, terms, factors }) => `${lhs} = ${fittedEquationText(terms, factors)}`);
  return (
    <div className={styles.formulas}>
      {texts.map((text) => (
        <div key={text} data-fitted-equation={lines ? undefined : ''}>
          {text}
        </div>
      ))}
    </div>
  );
}

function scaleNotes(summary: FittedModelSummary, scale: CoefficientScale): string[] {
  const { calculated, scaleUnstated, scaleUnavailable, standardisation = [], lines, terms } = summary;
  const intercept = terms.some((term) => term.intercept) ? "; the intercept at the covariates' means" : '';
  const covariates = standardisation.map(
    ({ name, mean, sd }) => `${name} (mean ${formatParameterNumber(mean)}, sd ${formatParameterNumber(sd)})`,
  );
  // A condition that fails leaves a falsy entry, which the filter drops, so several notes can
  // stand together in this order. On the standardised scale, a covariate age with mean 40 and sd
  // 10 gives "Standardised: age (mean 40, sd 10). Coefficients per sd of each covariate", followed
  // by the words on the intercept if a term is one.
  return [
    !calculated && 'Not calculated yet: the numbers appear once the analysis is calculated.',
    !lines &&
      scaleUnstated &&
      "This network was built before the engine stated its coefficients' scale, so its numbers are shown as built. Open Settings and Analyse again to switch scales.",
    calculated &&
      scaleUnavailable &&
      "The engine did not give the covariates' standardisation, so the numbers cannot be shown on this scale.",
    scale === 'standardised' &&
      covariates.length > 0 &&
      `Standardised: ${covariates.join('; ')}. Coefficients per sd of each covariate${intercept}.`,
  ].filter((text): text is string => !!text);
}
