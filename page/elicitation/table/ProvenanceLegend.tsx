/*
 * Explains the colours of the columns, with swatches that follow the view: the fill of the bars,
 * or the ground behind the numbers. The bars view adds an entry for the line that marks an answer,
 * provided that some column has one.
 */
import { makeStyles } from '@fluentui/react-components';
import { useInk } from '../../widgets/charts/useInk';
import type { ColumnProvenance } from './elicitedColumns';
import { PROVENANCE_STYLES } from './provenanceStyles';

const useStyles = makeStyles({
  legend: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '4px 14px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  swatch: {
    boxSizing: 'border-box',
    width: '14px',
    height: '12px',
    borderRadius: '2px',
    border: '1px solid var(--colorNeutralStroke2)',
  },
  line: { width: '2px', height: '12px', background: 'var(--colorNeutralForeground1)' },
});

interface ProvenanceLegendProps {
  /** Those that occur in the table. */
  kinds: ReadonlySet<ColumnProvenance>;
  bars: boolean;
}

export function ProvenanceLegend({ kinds, bars }: ProvenanceLegendProps) {
  const styles = useStyles();
  const ink = useInk();
  // Filtering the keys of the styles, not the set, keeps the order of the entries the same,
  // whichever kind the table shows first.
  const shown = (Object.keys(PROVENANCE_STYLES) as ColumnProvenance[]).filter((kind) => kinds.has(kind));
  return (
    <div className={styles.legend}>
      {shown.map((kind) => {
        const { ground, bar, label } = PROVENANCE_STYLES[kind];
        // Inferred columns have no ground, so in the numbers view their swatch is an empty
        // bordered box.
        const swatch = bars ? { background: ink(bar.colour), opacity: bar.opacity } : { background: ground };
        return (
          <span key={kind} className={styles.entry}>
            <span aria-hidden className={styles.swatch} style={swatch} />
            {label}
          </span>
        );
      })}
      {bars && (kinds.has('given') || kinds.has('adjusted')) && (
        <span className={styles.entry}>
          <span aria-hidden className={styles.line} />
          what the expert said
        </span>
      )}
    </div>
  );
}
