/*
 * Shows the curve that the engine computes for a law, or a line of text in a box of the same
 * height while there is none. The law goes to useLawCurve, and as soon as a series comes back it
 * is handed to the canvas.
 */
import { makeStyles } from '@fluentui/react-components';
import type { BinMass } from '../../../common/laws/lawBins';
import type { EvaluationSubject } from '../../../common/routes/analysisRouteTypes';
import { useLawCurve } from './engineEvaluation';
import { SHAPE_HEIGHT, ShapePreviewCanvas } from './ShapePreviewCanvas';

const useStyles = makeStyles({
  box: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    boxSizing: 'border-box',
    width: '100%',
    height: `${SHAPE_HEIGHT}px`,
    padding: '8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    textAlign: 'center',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground3)',
    '&[data-preview-state="error"]': { color: 'var(--colorStatusDangerForeground1)' },
  },
});

/** A law with numbers for all its parameters. */
export type DrawnLaw = Extract<EvaluationSubject, { law: unknown }>;

interface LawShapePreviewProps {
  law?: DrawnLaw | null;
  /** The law's shares of the node's states. */
  bins?: readonly BinMass[] | null;
}

/** A law's shape as the engine evaluates it. */
export function LawShapePreview({ law, bins }: LawShapePreviewProps) {
  const styles = useStyles();
  // Called before the check for a missing law, because React needs the same hooks in each render.
  const { status, series, curve, message } = useLawCurve(law);
  if (!law) return null;
  if (series) {
    // A density whose source mentions "tab" is drawn as steps, each value holding up to the next
    // point.
    const isTabulated = curve?.kind === 'density' && !!curve.source?.toLowerCase().includes('tab');
    return <ShapePreviewCanvas series={series} bins={bins} steps={isTabulated} />;
  }
  // An idle request counts as waiting too, so the failure text doesn't flash up before it starts.
  const isWaiting = status === 'pending' || status === 'idle';
  return (
    <div className={styles.box} data-preview-state={status}>
      {isWaiting ? 'Drawing the shape…' : (message ?? 'The engine returned no shape for this law.')}
    </div>
  );
}
