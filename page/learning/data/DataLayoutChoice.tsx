/*
 * Lets the user choose whether a network holds its data summed up or as one node per row, and
 * explains the choice. It keeps no state: the caller passes the layout and the node counts of both
 * forms, and gets the new layout back. The note below joins a text about the chosen layout with
 * advice that depends on the sizes alone.
 */
import { makeStyles, Radio, RadioGroup } from '@fluentui/react-components';
import { countOf } from '../../../common/text/countTexts';
import { MutedText } from '../../kit/text/MutedText';

/** Above so many rows the summary is the better form. */
const MANY_ROWS = 50;

/**
 * These are also the values of the two radio buttons, on which the cast in onChange relies.
 */
export type DataLayout = 'summary' | 'rows';

const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'center', fontSize: '12px', lineHeight: '16px' },
  label: { width: '96px', flexShrink: 0 },
  note: { fontSize: '12px', lineHeight: '16px' },
});

interface DataLayoutChoiceProps {
  value: DataLayout;
  onChange(value: DataLayout): void;
  summaryNodes: number;
  rowNodes: number;
  rows: number;
  /** What a row is: "trial", "unit". */
  unit: string;
  /**
   * A full sentence, as is rowsText: another sentence is put straight after it.
   */
  summaryText: string;
  rowsText: string;
}

/** Whether the data stand in the network summed up or row by row. */
export function DataLayoutChoice(props: DataLayoutChoiceProps) {
  const styles = useStyles();
  const { value, onChange, summaryNodes, rowNodes, rows, unit } = props;
  const text =
    value === 'summary'
      ? `${props.summaryText} The learned values are exactly the same as with one node per ${unit}, and the calculation is much faster.`
      : `${props.rowsText} The learned values are the same as the summary’s.`;
  // The firm advice needs both more than 50 rows and a summary with fewer nodes. With 51 rows, 8
  // summary nodes and 60 row nodes it appears; with exactly 50 rows the general rule is shown.
  const advice =
    rows > MANY_ROWS && summaryNodes < rowNodes
      ? `With ${countOf(rows, unit)}, use the summary — hundreds or thousands of ${unit} nodes make the network slow to calculate and hard to read.`
      : `Use the summary for large data sets (more than about ${MANY_ROWS} ${unit}s); one node per ${unit} suits small data you want to see in the network.`;
  return (
    <div>
      <div className={styles.row}>
        <span className={styles.label}>Data as</span>
        <RadioGroup
          layout="horizontal"
          aria-label="Data as"
          value={value}
          onChange={(_, data) => onChange(data.value as DataLayout)}
        >
          <Radio value="summary" label={`Summary (${countOf(summaryNodes, 'node')})`} />
          <Radio value="rows" label={`One node per ${unit} (${countOf(rowNodes, 'node')})`} />
        </RadioGroup>
      </div>
      <div className={styles.note}>
        <MutedText>
          {text} {advice}
        </MutedText>
      </div>
    </div>
  );
}
