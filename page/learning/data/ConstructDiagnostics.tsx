/*
 * Shows what the engine has to say about a spec before or while a network is built from it. One
 * component asks the engine and keeps the answer in its state, the other only draws a list of
 * findings and can be used with findings from elsewhere. Null and an empty list differ: null means
 * there is no answer, empty means that nothing was found.
 */
import { makeStyles } from '@fluentui/react-components';
import { CheckmarkCircleRegular, InfoRegular, WarningRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { LearningSpec } from '../../../common/document/learningTypes';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import type { ConstructFinding } from '../../../common/routes/learningRouteTypes';
import { describeConstruct } from '../../engine/routes/constructRoutes';
import { MutedText } from '../../kit/text/MutedText';

const useStyles = makeStyles({
  section: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '16px' },
  finding: { display: 'flex', gap: '6px', '& svg': { flexShrink: 0, fontSize: '16px' } },
  good: { color: 'var(--colorStatusSuccessForeground1)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
});

/** What the engine finds odd about the data and the settings; null while it was not asked. */
export function ConstructDiagnostics({ findings }: { findings: ConstructFinding[] | null }) {
  // The text of a finding serves as its key, so two findings in one list must not have the same
  // text.
  const styles = useStyles();
  return (
    <section className={styles.section} aria-label="Diagnostics">
      {!findings && <MutedText>Checked once there is data.</MutedText>}
      {findings?.length === 0 && (
        <div className={styles.finding}>
          <CheckmarkCircleRegular className={styles.good} />
          No problems found: the data can determine every parameter.
        </div>
      )}
      {findings?.map(({ level, text }) => (
        <div key={text} className={styles.finding}>
          {level === 'warning' ? <WarningRegular className={styles.warning} /> : <InfoRegular />}
          <span>{withCode(text)}</span>
        </div>
      ))}
      {!!findings?.length && (
        <MutedText>
          These don’t stop the network being created: every parameter has a prior, so it always calculates —
          but where the data are silent, the result is that prior.
        </MutedText>
      )}
    </section>
  );
}

/** Parts between backquotes are names. */
function withCode(text: string) {
  // Splitting at the backquotes puts what stood between them at the odd places: "column `x` is
  // constant" gives "column ", "x" and " is constant", and the part at index 1 becomes code.
  return text.split('`').map((part, i) => (i % 2 ? <code key={i}>{part}</code> : part));
}

/** The findings for a spec, asked for anew whenever it is another one. */
export function ConstructChecks({ kind, spec }: { kind: string; spec: LearningSpec }) {
  const [findings, setFindings] = useState<ConstructFinding[] | null>(null);
  // The spec is compared by identity, so an equal but newly made object asks the engine again. The
  // former findings stay on screen until the new answer arrives; a failed request sets them back
  // to null.
  useEffect(() => {
    const stop = new AbortController();
    describeConstruct(engineConstructKind(kind), spec, { signal: stop.signal }).then(
      ({ diagnostics }) => !stop.signal.aborted && setFindings(diagnostics),
      () => !stop.signal.aborted && setFindings(null),
    );
    // Without this a slow answer for an earlier spec could replace that for the present one. Both
    // handlers also look at the signal, since the abort itself rejects the request.
    return () => stop.abort();
  }, [kind, spec]);
  return <ConstructDiagnostics findings={findings} />;
}
