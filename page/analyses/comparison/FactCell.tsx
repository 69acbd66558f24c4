/*
 * Shows what one observation means to one network. FactCell looks for the network's entry in the
 * fact's `in` map and, by that and the fact's kind, passes its props on unchanged to one of three
 * views: an observation held by a node, an ignored value with a uniform range, or another ignored
 * observation with a probability. No edit is kept here: the ignored views build a new fact with a
 * changed `ignored` map and hand it to onChange, while the split button just calls onSplit.
 */
import { makeStyles } from '@fluentui/react-components';
import { ArrowSplitRegular, ArrowUndoRegular } from '@fluentui/react-icons';
import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { withMinusSign } from '../../../common/text/minusSign';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { DecimalInput } from '../blocks/DecimalInput';
import type { ComparisonFact } from './comparisonFacts';
import { ignoredProbability, ignoresAtUserProbability, usualIgnoredProbability } from './comparisonTexts';
import { SetByUser } from './SetByUser';

const useStyles = makeStyles({
  cell: { display: 'flex', alignItems: 'center', gap: '6px', whiteSpace: 'nowrap' },
  end: { marginLeft: 'auto' },
});

interface FactCellProps {
  fact: ComparisonFact;
  network: Network;
  disabled: boolean;
  onChange(fact: ComparisonFact): void;
  onSplit(): void;
}

/** The node that holds an observation in a network, or what the observation counts there without one. */
export function FactCell(props: FactCellProps) {
  const { fact, network } = props;
  // Being held is tested before the kind, so HeldFact can index `fact.in` without a check of its
  // own. The kind matters only once the observation is ignored: a value needs a range to give a
  // density, anything else needs a probability.
  if (entryOf(fact.in, network.id)) return <HeldFact {...props} />;
  return fact.kind === 'value' ? <IgnoredValue {...props} /> : <IgnoredFact {...props} />;
}

function HeldFact({ fact, network, disabled, onSplit }: FactCellProps) {
  const styles = useStyles();
  const { node: nodeId, state, scale = 1 } = fact.in[network.id];
  // `||` makes an empty name fall back to the id, as does a node that is not found in the network.
  const name = network.nodes.find(({ id }) => id === nodeId)?.name || nodeId;
  // A state takes precedence over the numbers and reads "name = state". Without one, a range of 2
  // to 5 reads "name in 2 to 5", with −∞ or ∞ for an end that is not finite, and a value reads
  // "name = 3.2". The split button appears only if more than one network holds the observation,
  // since a row with one holder has nothing to separate.
  const { kind, min, max, value } = fact;
  return (
    <span className={styles.cell}>
      <span>
        {name} {state === undefined && kind === 'range' ? 'in' : '='}{' '}
        <b>
          {state ??
            (kind === 'range' ? (
              <>
                <ShortValue v={min} beyond="−∞" /> to <ShortValue v={max} beyond="∞" />
              </>
            ) : (
              <ShortValue v={value} />
            ))}
        </b>
        {scale !== 1 && (
          <>
            {' '}
            × <ShortValue v={scale} />
          </>
        )}
      </span>
      {Object.keys(fact.in).length > 1 && (
        <IconButton
          className={styles.end}
          icon={<ArrowSplitRegular />}
          name={`Split ${name}`}
          tip="Not the same observation: give this network’s node a row of its own"
          disabled={disabled}
          onClick={onSplit}
        />
      )}
    </span>
  );
}

function IgnoredValue({ fact, network, disabled, onChange }: FactCellProps) {
  const own = entryOf(fact.ignored, network.id);
  // An entry can also be a plain number, as IgnoredFact writes it; that is no range, so both ends
  // then start empty.
  const range = typeof own === 'object' ? own : undefined;
  // Each end is committed on its own, and the order of the spreads matters: NaN for both ends,
  // then the range so far, then the edited end. Committing 2 under "from" with no range yet gives
  // { lo: 2, hi: NaN }, and 5 under "to" then gives { lo: 2, hi: 5 }. Entries of other networks
  // are carried over.
  const bound = (end: 'lo' | 'hi', placeholder: string) => (
    <DecimalInput
      value={range?.[end] ?? undefined}
      ok={Number.isFinite}
      width={64}
      disabled={disabled}
      placeholder={placeholder}
      ariaLabel={`“${fact.label}” in ${network.name}, ${placeholder}`}
      onCommit={(value) =>
        onChange({
          ...fact,
          ignored: { ...fact.ignored, [network.id]: { lo: NaN, hi: NaN, ...range, [end]: value } },
        })
      }
    />
  );
  return (
    <AppTooltip
      content="This network ignores the value. Give the range you think it is equally likely to fall in: it counts against the network at that density (a density has no natural default)."
      relationship="description"
    >
      <span className={useStyles().cell}>
        <MutedText>Ignored, uniform</MutedText>
        {bound('lo', 'from')}
        <MutedText>to</MutedText>
        {bound('hi', 'to')}
      </span>
    </AppTooltip>
  );
}

function IgnoredFact({ fact, network, disabled, onChange }: FactCellProps) {
  const styles = useStyles();
  const probability = ignoredProbability(fact, network.id);
  const usual = formatSignificant(usualIgnoredProbability(fact), 4);
  const isOwn = ignoresAtUserProbability(fact, network.id);
  // Called without a value, it removes this network's entry, which brings the default back; with a
  // value it replaces the entry. Other networks keep theirs in both cases. The input takes only
  // numbers above 0 and up to 1, because a factor of 0 would wipe out the whole product of
  // probabilities.
  const set = (value?: number) => {
    const { [network.id]: _, ...others } = fact.ignored ?? {};
    onChange({ ...fact, ignored: value === undefined ? others : { ...others, [network.id]: value } });
  };
  const tip = isOwn
    ? `This network ignores this observation, and you set its probability here: it counts against the network at ${probability} instead of the default ${usual} (1 / its number of states).`
    : 'This network ignores this observation. It counts against the network at the probability given here: 1 / its number of states unless you set it.';
  return (
    <span className={styles.cell}>
      <AppTooltip content={tip} relationship="description">
        {isOwn ? (
          <SetByUser>Ignored, your probability</SetByUser>
        ) : (
          <span>
            <MutedText>Ignored, probability</MutedText>
          </span>
        )}
      </AppTooltip>
      <DecimalInput
        value={probability}
        ok={(value) => value > 0 && value <= 1}
        width={56}
        disabled={disabled}
        ariaLabel={`Probability of “${fact.label}” in ${network.name}`}
        onCommit={set}
      />
      {isOwn && !disabled && (
        <IconButton
          className={styles.end}
          icon={<ArrowUndoRegular />}
          tip={`Back to the default, ${usual} (1 / its number of states)`}
          onClick={() => set()}
        />
      )}
    </span>
  );
}

/** A number in four digits, with the whole of it as a tip. */
function ShortValue({ v, beyond = '—' }: { v: number | undefined; beyond?: string }) {
  if (!isFiniteNumber(v)) return beyond;
  const digits = formatSignificant(v, 4);
  const text = withMinusSign(digits);
  // The tip is added only when rounding lost something: 2.5 reads back as itself and stays plain
  // text, while 3.14159 is shown as 3.142 with the whole number as its tip. The test uses
  // `digits`, not `text`, because Number() cannot read a typographic minus sign.
  if (Number(digits) === v) return text;
  return (
    <AppTooltip content={String(v)} relationship="description">
      <span>{text}</span>
    </AppTooltip>
  );
}
