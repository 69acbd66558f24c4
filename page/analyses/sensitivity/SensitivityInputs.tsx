/*
 * Shows which inputs the sensitivity analysis covers and lets the user change that. In automatic
 * mode there is just a choice of how much of the ranking to see; otherwise there is a searchable
 * list with shortcuts, warnings and the nodes that were left out. The components keep no state of
 * their own: they read the shared `SensitivityState`, write through its `change`, and pass its
 * `fixed` on to disable their controls. The selection and the top N are separate choices, and the
 * second narrows the view without touching the first.
 */
import { Button, makeStyles, ToggleButton } from '@fluentui/react-components';
import { FoldedNote } from '../../kit/blocks/FoldedNote';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { Chooser } from '../blocks/Choosers';
import { Disclosure } from '../blocks/Disclosure';
import { isOneNetwork, NodeList } from '../pickers/NodeList';
import { labelOf, networkLabelOf } from '../pickers/nodeTip';
import { DD_INPUT_LIMIT, DD_INPUT_WARNING, TOP_N_CHOICES } from './sensitivityTexts';
import type { SensitivityState } from './useSensitivityState';

/**
 * The list of inputs scrolls within 180px, so a large model does not push the rest of the page
 * away.
 */
const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0, paddingLeft: '20px' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  list: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(220px, 1fr))',
    maxHeight: '180px',
    overflowY: 'auto',
  },
  leftOut: { margin: 0, paddingLeft: '20px', color: 'var(--colorNeutralForeground2)' },
  note: { maxWidth: '720px', margin: 0, color: 'var(--colorNeutralForeground3)' },
});

interface StateProps {
  state: SensitivityState;
}

/** The inputs: ranked by the engine, or chosen by the user. */
export function SensitivityInputs({ state }: StateProps) {
  return state.choices.mode === 'auto' ? <RankedInputs state={state} /> : <ChosenInputs state={state} />;
}

/** How many inputs the result holds, or shows of those that it ranks. */
export function inputsText({ choices, report, shown, inputs, candidates }: SensitivityState): string {
  // In automatic mode the total comes from the report and the number of rows from `shown`. With
  // top 10 chosen but 7 rows ranked out of 40 eligible inputs, the text is "top 7 of 40". Before
  // there is a report the total is unknown, and the text is just "top 10".
  if (choices.mode === 'auto') {
    const count = report?.miEligibleCount;
    const top = Math.min(choices.topN, shown?.mutualInformation?.length ?? 0);
    return count === undefined ? `top ${choices.topN}` : `top ${top} of ${count}`;
  }
  const { length: eligible } = candidates.eligible;
  // Compares counts, not members: 12 chosen of 12 eligible reads "all of 12", 3 chosen reads "3 of
  // 12".
  return `${inputs.length === eligible ? 'all' : inputs.length} of ${eligible}`;
}

function RankedInputs({ state }: StateProps) {
  const styles = useStyles();
  const { choices, change, fixed, candidates } = state;
  // Worded to fit into the sentence of the note below.
  const where = candidates.scope.wholeModel ? 'the whole model' : 'this network';
  return (
    <Chooser label={`Most influential inputs (${inputsText(state)})`}>
      <SegmentedChoice
        ariaLabel="How many inputs are shown"
        value={choices.topN}
        disabled={fixed}
        options={TOP_N_CHOICES.map((n) => [n, `Top ${n}`] as const)}
        onChange={(topN: number) => change({ topN })}
      />
      <div className={styles.note}>
        <FoldedNote>
          Every eligible input across {where} is ranked once by mutual information, from its exact joint with
          the target where there is one, else from the particles, and the tornado draws that fixed ranking
          ordered by swing. <strong>Top N is only how many of that one ranking you see</strong>: the bars keep
          their order and positions, and a higher N reveals more of the same list. Inputs with no joint
          particles with the target (computed exactly, or across a forward-pass boundary) can’t be ranked and
          are left out.
        </FoldedNote>
      </div>
    </Chooser>
  );
}

/**
 * Puts the warning outside the fold, so it stays visible while the list is closed. It concerns
 * calculations that do not use particles, where the cost grows with the number of inputs. The
 * sentence about the limit is nested in the warning, so it appears only when both thresholds are
 * passed. This component just tells the user; it does not cut the selection.
 */
function ChosenInputs({ state }: StateProps) {
  const styles = useStyles();
  const { choices, inputs, usesParticles, report } = state;
  const { length: count } = inputs;
  // Null means that no cut is made. The closed fold mentions a cut only if it hides something: top
  // 10 of 8 chosen inputs is not mentioned.
  const top = choices.manualTopN;
  return (
    <>
      <Disclosure
        closed={`Input nodes (${inputsText(state)})`}
        startsOpen={!!report}
        aside={top !== null && top < count ? `showing top ${top}` : undefined}
      >
        <div className={styles.part}>
          <TopChoice state={state} />
          <InputList state={state} />
          <LeftOutInputs state={state} />
        </div>
      </Disclosure>
      {!usesParticles && count > DD_INPUT_WARNING && (
        <WarningText>
          {count} inputs selected — Dynamic Discretisation runs a separate computation per input, so a wide
          sweep is slow.
          {count > DD_INPUT_LIMIT &&
            ` More than ${DD_INPUT_LIMIT} is not allowed — narrow the selection (search, or Top 5 / Top 10).`}
        </WarningText>
      )}
    </>
  );
}

/** Cuts what the views show, not what is read. */
function TopChoice({ state: { choices, change, inputs, report, fixed } }: StateProps) {
  const styles = useStyles();
  // The larger of two counts, as the report may rank more inputs than are selected now, or fewer.
  // A button is offered only for an N below this: with 8 inputs a top 5 would be useful, a top 10
  // would change nothing.
  const most = Math.max(report?.mutualInformation?.length ?? 0, inputs.length);
  // With nothing selected there is neither anything to clear nor anything to cut. Clearing also
  // resets the top N in the same change, so an old cut does not carry over to the next selection.
  // Pressing the active top N again sets it back to null, which shows everything selected.
  const disabled = fixed || !inputs.length;
  return (
    <div className={styles.line}>
      <AppTooltip content="Clear the selection" relationship="description">
        <Button
          size="small"
          disabled={disabled}
          onClick={() => change({ inputs: new Set(), manualTopN: null })}
        >
          Clear
        </Button>
      </AppTooltip>
      {TOP_N_CHOICES.some((n) => n < most) && <span>Show top</span>}
      {TOP_N_CHOICES.filter((n) => n < most).map((n) => (
        <AppTooltip
          key={n}
          content={`Show only the ${n} most influential (by mutual information) of your selected inputs — a view, not a change to the selection`}
          relationship="description"
        >
          <ToggleButton
            size="small"
            checked={choices.manualTopN === n}
            disabled={disabled}
            onClick={() => change({ manualTopN: choices.manualTopN === n ? null : n })}
          >
            Top {n}
          </ToggleButton>
        </AppTooltip>
      ))}
    </div>
  );
}

/**
 * Hands the selection to the list as a set of keys and stores the set it gets back. The keys must
 * be made by the same `scope.entryKey` that the list receives, otherwise chosen inputs would not
 * appear ticked. The explanation for an empty list is given only once a target is chosen, since it
 * speaks of what can change that target.
 */
function InputList({ state: { model, choices, change, candidates, inputs, fixed } }: StateProps) {
  const styles = useStyles();
  const { eligible, scope, netIds } = candidates;
  return (
    <NodeList
      eligible={eligible}
      selected={new Set(inputs.map(scope.entryKey))}
      onChange={(selected) => change({ inputs: selected })}
      entryKey={scope.entryKey}
      wholeModel={scope.wholeModel}
      scopeNetIds={netIds}
      netById={scope.netById}
      disabled={fixed}
      label="Inputs"
      direct={isOneNetwork(model.networks)}
      listClass={styles.list}
      placeholder="Search input nodes…"
      nothing={
        choices.target
          ? 'No inputs can change the target given this case’s observations — everything else is d-separated from it or fixed.'
          : undefined
      }
    />
  );
}

/**
 * Lists the excluded nodes with the reason for each, or renders nothing when there are none. The
 * keys join network id and node id, because a node id by itself need not be unique across
 * networks. The network is named only when the whole model is in scope.
 */
function LeftOutInputs({ state: { candidates } }: StateProps) {
  const styles = useStyles();
  const { leftOut, scope } = candidates;
  if (!leftOut.length) return null;
  const nodes = leftOut.length === 1 ? '1 node' : `${leftOut.length} nodes`;
  return (
    <Disclosure closed={`${nodes} not shown — they can’t change the target in this case`}>
      <ul className={styles.leftOut}>
        {leftOut.map(({ entry, reason }) => (
          <li key={`${entry.netId}/${entry.n.id}`}>
            {labelOf(entry.n)}
            {scope.wholeModel && ` · ${networkLabelOf(entry, scope.netById)}`}{' '}
            <MutedText>— {reason}</MutedText>
          </li>
        ))}
      </ul>
    </Disclosure>
  );
}
