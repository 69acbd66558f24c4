/*
 * Lays out the notes below the fitted model: how the posterior was reached, and what the classical
 * fit gave or failed to give. The answer to the classical request only decides between a waiting
 * text, an error, nothing and the full note. The content of that note comes from the summary, into
 * which the section has already worked the answer.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { ClassicalFitRecord } from '../../../common/routes/learningRouteTypes';
import { lowSampleSummary } from '../../engine/constructs/posteriorSummary';
import { formatParameterNumber } from '../../kit/text/displayNumbers';
import { useModelStore } from '../../model/store/modelStore';
import type { ConstructAnswer } from './constructAnswers';
import { withoutFullStop } from './fitDisagreements';
import type { FittedModelSummary } from './fittedModel';
import { capitalised, classicalFitText } from './fittedModelText';
import { sampleSizeText } from './ParameterLine';

const useStyles = makeStyles({
  notes: {
    display: 'grid',
    gridTemplateColumns: '84px minmax(0, 1fr)',
    gap: '6px 0',
    margin: 0,
    fontSize: '12px',
    lineHeight: '16px',
  },
  term: { color: 'var(--colorNeutralForeground3)' },
  texts: { display: 'flex', flexDirection: 'column', gap: '4px', margin: 0 },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
});

interface FittedModelNotesProps {
  construct: LearningConstruct;
  summary: FittedModelSummary;
  /** "asked" until it is there; nothing when it is not to be shown. */
  fit: ConstructAnswer<ClassicalFitRecord | null> | 'asked' | undefined;
}

/** How the figures came about, and where the two ways to them differ. */
export function FittedModelNotes({ construct, summary, fit }: FittedModelNotesProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { posterior, calculated } = summary;
  const low = lowSampleSummary(model, construct.network ?? '');
  // Empty when no node is low, which also drops the warning. Two low nodes are joined as "a (…), b
  // (…)", each with its own sample size.
  const figures = low.nodes.map(({ name, ess }) => `${name} (${sampleSizeText(ess)})`).join(', ');
  // The method is named only once the figures are calculated. It loses its full stop first,
  // because the sample size may follow and the markup sets the final stop itself. A sample size of
  // 0 is still shown, as the test is for undefined.
  return (
    <dl className={styles.notes}>
      {posterior && calculated && (
        <Note term="Posterior">
          <div data-fitted-posterior="">
            {capitalised(withoutFullStop(posterior.method))}
            {posterior.ess !== undefined && `, effective sample size ${sampleSizeText(posterior.ess)}`}.
          </div>
          {posterior.note && (
            <div data-fitted-route-note="">{capitalised(withoutFullStop(posterior.note))}.</div>
          )}
          {figures && (
            <div className={styles.warning} data-low-ess="">
              Too few effective samples for: {figures}. These figures are unreliable. {low.why}
            </div>
          )}
        </Note>
      )}
      <ClassicalNote summary={summary} fit={fit} />
    </dl>
  );
}

function ClassicalNote({ summary, fit }: Omit<FittedModelNotesProps, 'construct'>) {
  const styles = useStyles();
  const { classical, ciMethods, classicalOther = [], disagreements, seComing } = summary;
  // This test has to come first: "asked" is a truthy string without an error, so further down it
  // would pass for a finished fit.
  if (fit === 'asked') return <Note term="Classical">Being calculated…</Note>;
  if (fit?.error) return <Note term="Classical">{fit.error}</Note>;
  // The section passes undefined when its switch is off, and then not even the heading is drawn.
  if (!fit || !classical) return null;
  // A failure that a disagreement already tells is not repeated. The full stop comes off before
  // the search, because the words may stand in the middle of a sentence there: "No fit." is found
  // in "No fit, so compare with care".
  const failures = classical.failures.filter(
    (failure) => !disagreements.some(({ text }) => text.includes(withoutFullStop(failure))),
  );
  // Without an se the brackets are left out, so an entry reads "a 1.2 (SE 0.3)" or just "a 1.2".
  const others = classicalOther.map(
    ({ name, estimate, se }) =>
      `${name} ${formatParameterNumber(estimate)}${se === undefined ? '' : ` (SE ${formatParameterNumber(se)})`}`,
  );
  return (
    <Note term="Classical">
      <div data-fitted-stats="">{classicalFitText(classical, ciMethods)}</div>
      {seComing && (
        <div data-fitted-classical-pending="">
          The classical standard errors for this kind of analysis are coming; the estimates are here now.
        </div>
      )}
      {others.length > 0 && <div data-fitted-classical-other="">Estimates: {others.join('; ')}.</div>}
      {failures.map((failure) => (
        <div key={failure}>Not given: {withoutFullStop(failure)}.</div>
      ))}
      {disagreements.map(({ id, text }) => (
        <div key={id} className={styles.warning} data-fitted-disagree="">
          {text}
        </div>
      ))}
    </Note>
  );
}

/**
 * The term and its text must stay direct children of the list, whose grid puts them in the 84px
 * column and the wide one. A wrapper around the pair would take up a single grid cell.
 */
function Note({ term, children }: { term: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <>
      <dt className={styles.term}>{term}</dt>
      <dd className={styles.texts}>{children}</dd>
    </>
  );
}
