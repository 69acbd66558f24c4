/*
 * Puts up to two notes above the grid of cases. The first concerns a dynamic network: it names the
 * time table and opens its dialog, or tells which step the results belong to. The second names
 * analyses that read a case of their own. Both follow the model store and render nothing when they
 * have nothing to say.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { useDbnStepLabel } from '../../calculation/dynamicReport/useDbnStepLabel';
import { networkById } from '../../model/document/modelLookUps';
import { timeTableOf } from '../../model/document/timeTable';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { CaseGrid } from '../cases/CaseGrid';
import { TimeTableDialog } from '../timeTable/TimeTableDialog';

/** So many analyses are named; the others are counted. */
const NAMED = 3;

const useStyles = makeStyles({
  note: {
    flexShrink: 0,
    padding: '6px 10px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    color: 'var(--colorNeutralForeground2)',
  },
  open: { marginLeft: '8px' },
});

export function CasesPane() {
  return (
    <>
      <TimeTableNote />
      <AnalysesNote />
      <CaseGrid />
    </>
  );
}

/** The data of a dynamic network are not in its cases. */
function TimeTableNote() {
  const styles = useStyles();
  const [isOpen, setOpen] = useState(false);
  const model = useModelStore((state) => state.model);
  const network = networkById(
    model,
    useModelStore((state) => state.activeNetworkId),
  );
  const isResults = useModelStore((state) => state.dataTableMode === 'results');
  // Hooks must run in the same order at each render, so this one comes before the return below and
  // gets a fallback id when there is no network.
  const { label } = useDbnStepLabel(network?.id ?? '');
  if (!network || !isDynamicNetwork(network)) return null;
  // Results without a step label fall through to the note on the time table.
  if (isResults && label)
    return (
      <div className={styles.note}>
        <strong>Results at {label}</strong> - the step that is chosen on {network.name}'s canvas
      </div>
    );
  return (
    <div className={styles.note}>
      <strong>Time table: {timeTableOf(model, network)?.name ?? 'none yet'}</strong> - {network.name}'s data,
      a row per step, the same in every case
      <Button size="small" className={styles.open} onClick={() => setOpen(true)}>
        Open time table
      </Button>
      <TimeTableDialog networkId={network.id} open={isOpen} onClose={() => setOpen(false)} />
    </div>
  );
}

function AnalysesNote() {
  const styles = useStyles();
  const analyses = useModelStore(({ model }) => model.analyses);
  const readers = analyses?.filter(analysisCaseId) ?? [];
  if (!readers.length) return null;
  // With 5 readers, three are named and the last line counts 2 more. With three or fewer this is
  // zero or negative, and that line is left out.
  const more = readers.length - NAMED;
  return (
    <div className={styles.note}>
      {readers.slice(0, NAMED).map((analysis) => (
        <div key={analysis.id}>
          “{analysis.title}” reads {casesReadBy(analysis)}
        </div>
      ))}
      {more > 0 && (
        <div>
          and {more} more {more > 1 ? 'analyses read' : 'analysis reads'} a named case
        </div>
      )}
    </div>
  );
}

function casesReadBy(analysis: Analysis) {
  const own = analysisCaseId(analysis);
  const several = analysis.settings?.selCases;
  // The analysis' own case may be in the list as well, so it is taken out here and added back once
  // below. Own case "a" with "a", "b" and "c" selected gives 2 further and "3 cases"; with "a"
  // alone it stays "case a".
  const further = Array.isArray(several) ? several.filter((id) => id !== own).length : 0;
  return further ? `${further + 1} cases` : `case ${own}`;
}
