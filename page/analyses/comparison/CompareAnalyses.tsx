/*
 * Offers a choice among the model's data analyses and opens a comparison of those ticked. The
 * button and its dialog draw on the same filtered list, so the button appears just when the dialog
 * has at least two to offer. The dialog is mounted only while open, so each opening starts with
 * nothing ticked. Differing data brings a warning but does not block the comparison.
 */
import { Button, Checkbox, makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { LEARNING_KINDS } from '../../../common/learning/learningKinds';
import { type LearningNetwork, learningNetworks } from '../../engine/constructs/learningNetworks';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { useModelStore } from '../../model/store/modelStore';
import { openComparison } from '../../model/views/analysisOpeners';

const useStyles = makeStyles({
  list: {
    display: 'flex',
    flexDirection: 'column',
    flexShrink: 0,
    maxHeight: '320px',
    overflowY: 'auto',
    '& .fui-Checkbox__label': { fontSize: '12px', lineHeight: '16px' },
  },
});

/** The button that weighs several data analyses against one another; nothing with fewer than two. */
export function CompareAnalyses() {
  const hasSeveral = useModelStore(({ model }) => comparedNetworks(model).length >= 2);
  const [open, setOpen] = useState(false);
  if (!hasSeveral) return null;
  return (
    <>
      <AppTooltip
        content="Compare two or more data analyses of the same data: which the data favour."
        relationship="description"
      >
        <Button size="small" onClick={() => setOpen(true)}>
          Compare analyses
        </Button>
      </AppTooltip>
      {open && <CompareAnalysesDialog onClose={() => setOpen(false)} />}
    </>
  );
}

/**
 * The filter goes by the kind of the record behind each network; the button's count and the
 * dialog's list must both use it, or the button could open a list too short to compare.
 */
function comparedNetworks(model: Model): LearningNetwork[] {
  return learningNetworks(model).filter(({ rec }) => LEARNING_KINDS.includes(rec.kind));
}

function CompareAnalysesDialog({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // Network ids in the order they were ticked, which is also the order handed to the comparison.
  // Unticking and ticking again moves an id to the end.
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const networks = useMemo(() => comparedNetworks(model), [model]);
  // Takes the ticked networks in list order and holds the first one's table against each of the
  // others. One reference is enough, because having the same data carries over from table to
  // table.
  const readsOther = useMemo(() => {
    const [first, ...others] = networks
      .filter(({ network }) => chosen.includes(network.id))
      .map(({ rec }) => dataTableOfConstruct(model, rec));
    // With none or one ticked there are no others, so no warning shows.
    return others.some((table) => !hasSameData(first, table));
  }, [model, networks, chosen]);
  return (
    <ModalFrame
      title="Compare analyses"
      width={620}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            appearance="primary"
            disabledFocusable={chosen.length < 2}
            onClick={() => {
              // Closes first, so that the dialog is not left over the comparison that opens.
              onClose();
              openComparison(chosen);
            }}
          >
            Compare
          </Button>
        </>
      }
    >
      <div>
        Choose two or more analyses of the same data. The comparison weighs how well each explains it (its
        evidence) and shows which the data favour.
      </div>
      <div className={styles.list}>
        {networks.map(({ rec, network: { id, name }, title }) => {
          // An analysis may have no table; its line then leaves the table's name out.
          const table = dataTableOfConstruct(model, rec);
          return (
            <Checkbox
              key={id}
              label={
                <>
                  {name}{' '}
                  <MutedText>
                    · {title}
                    {table && ` · ${table.name}`}
                  </MutedText>
                </>
              }
              checked={chosen.includes(id)}
              onChange={(_, { checked }) =>
                setChosen(checked ? [...chosen, id] : chosen.filter((each) => each !== id))
              }
            />
          );
        })}
      </div>
      {readsOther && (
        <WarningText>
          These analyses read different data sets. A comparison only means something on the same data; the
          comparison will say which differ.
        </WarningText>
      )}
    </ModalFrame>
  );
}

/** Each analysis may have a copy of the data. */
function hasSameData(a: DataTable | undefined, b: DataTable | undefined): boolean {
  // A missing table matches nothing, not even another missing one, so two analyses without tables
  // count as reading different data.
  if (!a || !b || a === b) return !!a && a === b;
  const textOf = ({ columns, rows }: DataTable) => JSON.stringify([columns, rows]);
  // Compares content, not name or id, so a renamed copy still matches; a different order of rows
  // or columns does not. The row counts come first to spare turning large tables into text when
  // they already differ.
  return a.rows.length === b.rows.length && textOf(a) === textOf(b);
}
