/*
 * Explains at the bottom of the canvas how influence is drawn, with one of three contents: a
 * request to calculate the particle cloud, an error, or the key to the line widths.
 * InfluenceLegend chooses among them from a single ArcInfluences object, whose callbacks the
 * buttons call: start and cancel for the cloud, readSampled for arcs without an exact joint.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { Panel } from '@xyflow/react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelLocked } from '../../widgets/useModelLocked';
import type { ArcInfluences } from './useArcInfluence';

const useStyles = makeStyles({
  legend: {
    '&.react-flow__panel': { margin: '10px' },
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '4px 8px',
    // The zoom buttons and the overview lie at both sides.
    width: 'max-content',
    maxWidth: 'max(220px, 100% - 290px)',
    boxSizing: 'border-box',
    padding: '4px 10px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '11px',
    lineHeight: '16px',
  },
  line: { width: '22px', background: 'var(--colorBrandStroke1)' },
  lines: { display: 'flex', alignItems: 'center', gap: '6px', height: '16px' },
});

/** What the width of the links says, or why it says nothing yet. */
export function InfluenceLegend({ influence }: { influence: ArcInfluences }) {
  const styles = useStyles();
  const { isShown, edges, particlesMissing, error, generation } = influence;
  // Switched on but with no edges measured, nothing missing and no error, it stays away, as there
  // is nothing to explain. Missing particles come before an error if both are set.
  if (!isShown || !(edges.size || particlesMissing || error)) return null;
  return (
    <Panel position="bottom-center" className={`nokey ${styles.legend}`} role="status">
      {particlesMissing ? (
        <MissingParticles generation={generation} />
      ) : error ? (
        `Influence could not be read: ${error}`
      ) : (
        <WidthLegend influence={influence} />
      )}
    </Panel>
  );
}

function MissingParticles({
  generation: { isRunning, failure, start, cancel },
}: Pick<ArcInfluences, 'generation'>) {
  // A locked model disables the start button, as does a run under way; Cancel shows only during
  // the run and ignores the lock. After a failure its reason replaces the text, and the button
  // stays for another try.
  const calculating = useModelLocked();
  return (
    <>
      {failure
        ? `The particle cloud could not be calculated: ${failure}`
        : 'Particle cloud not loaded — calculate this case on TRAVEX to show influence.'}
      <Button
        size="small"
        appearance="primary"
        icon={isRunning ? <Spinner size="extra-tiny" /> : undefined}
        disabled={isRunning || calculating}
        onClick={start}
      >
        {isRunning ? 'Calculating…' : 'Calculate (TRAVEX)'}
      </Button>
      {isRunning && (
        <Button size="small" onClick={cancel}>
          Cancel
        </Button>
      )}
    </>
  );
}

const SAMPLED_TIP =
  'These arcs join exact nodes with no exact joint, so no influence is drawn for them. Read them from the draws of the exact laws: the figures are labelled sampled from the exact law.';

function WidthLegend({ influence: { unjoined, readSampled } }: { influence: ArcInfluences }) {
  const styles = useStyles();
  // The two bars are samples of a thin and a thick line, hidden from screen readers. The button
  // needs at least one unjoined arc: with 3 it reads "3 with no exact joint: Read them sampled".
  return (
    <>
      Edge width = influence — hover an edge for its % (mutual information, this case)
      <span className={styles.lines} aria-hidden>
        {[1.5, 3.5].map((height) => (
          <span key={height} className={styles.line} style={{ height }} />
        ))}
      </span>
      {unjoined > 0 && (
        <AppTooltip content={SAMPLED_TIP} relationship="description">
          <Button size="small" onClick={readSampled}>
            {unjoined} with no exact joint: Read them sampled
          </Button>
        </AppTooltip>
      )}
    </>
  );
}
