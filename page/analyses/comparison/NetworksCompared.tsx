/*
 * Draws the tick boxes that choose which networks a comparison holds. The choice lives with the
 * caller: each tick hands a whole new list of ids to onChange, and nothing is kept here. What is
 * already ticked decides what else can be: the kind of the first ticked network and the first
 * known data signature are what the others are held against. Networks that fail this go into a
 * closed disclosure below, disabled and with the reason as their tooltip.
 */
import { Checkbox, makeStyles } from '@fluentui/react-components';
import type { Model } from '../../../common/document/documentTypes';
import { learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { counted } from '../../../common/text/countTexts';
import {
  type ComparableNetwork,
  comparableNetworks,
  kindsComparable,
} from '../../engine/constructs/comparableNetworks';
import { describeConstructForm } from '../../engine/constructs/constructLabels';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { joinTitleParts } from '../../learning/results/learningTexts';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { Disclosure } from '../blocks/Disclosure';
import type { DataSignatures } from './dataSignatures';

const useStyles = makeStyles({
  head: { fontWeight: 600, marginRight: '8px' },
  networks: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(260px, 1fr))',
    gap: '0 16px',
    marginTop: '4px',
    '& .fui-Checkbox': { minHeight: '26px', alignItems: 'center' },
    '& .fui-Checkbox__indicator': { margin: '5px 8px 5px 0' },
    '& .fui-Checkbox__label': { padding: '4px 0', fontSize: '12px', lineHeight: '16px' },
  },
});

interface NetworksComparedProps {
  model: Model;
  networkIds: readonly string[];
  signatures: DataSignatures;
  disabled: boolean;
  onChange(networkIds: string[]): void;
}

/** The networks that can be compared, to be ticked. */
export function NetworksCompared(props: NetworksComparedProps) {
  const { model, networkIds, signatures, disabled, onChange } = props;
  const styles = useStyles();
  const all = comparableNetworks(model);
  // The first ticked network in the order of the model's list, not in the order of ticking. It is
  // undefined while nothing is ticked, and then no kind is ruled out.
  const first = all.find(({ id }) => networkIds.includes(id));
  // Skips ticked networks without a signature, so that one of unknown data does not stop the
  // others from being checked.
  const reference = networkIds.map((id) => signatures.get(id)).find(Boolean);
  // Gives the reason why a network can't join, or undefined. The kind goes first, since it needs
  // no signatures.
  const obstacle = ({ id, kind }: ComparableNetwork) => {
    if (first && !kindsComparable(first.kind, kind))
      return 'Learns a different kind of quantity, so it cannot be compared with these.';
    const own = signatures.get(id);
    // Only two known and different signatures count as an obstacle: with either one missing the
    // network stays on offer. A network that is already ticked is not told that its data differ.
    return own && reference && own !== reference && !networkIds.includes(id)
      ? 'Learns from different data (other values, or counts against measurements), so it cannot be compared with these.'
      : undefined;
  };
  if (!all.length)
    return (
      <MutedText>
        This model has no such network yet: add one from Add network → Learn from data, then use Compare with
        on its page.
      </MutedText>
    );
  // A ticked network stays on offer whatever its obstacle, as it could not be unticked in the
  // disabled list.
  const isOffered = (each: ComparableNetwork) => !obstacle(each) || networkIds.includes(each.id);
  const others = all.filter((each) => !isOffered(each));
  // Used for both lists. A new tick goes to the end of networkIds, so the ids keep the order of
  // ticking.
  const boxes = (networks: readonly ComparableNetwork[]) => (
    <div className={styles.networks}>
      {networks.map((each) => (
        <AppTooltip key={each.id} content={obstacle(each)} relationship="description">
          <Checkbox
            label={
              <>
                {each.name || each.id} <MutedText>{formBeside(model, each)}</MutedText>
              </>
            }
            checked={networkIds.includes(each.id)}
            disabled={disabled || !isOffered(each)}
            onChange={(_, { checked }) =>
              onChange(checked ? [...networkIds, each.id] : networkIds.filter((id) => id !== each.id))
            }
          />
        </AppTooltip>
      ))}
    </div>
  );
  return (
    <>
      <span className={styles.head}>Networks compared</span>
      <MutedText>{kindNote(model, first)}</MutedText>
      {boxes(all.filter(isOffered))}
      {others.length > 0 && (
        <Disclosure
          closed={`${counted(others.length, 'network')} ${others.length === 1 ? 'learns' : 'learn'} from other data`}
        >
          {boxes(others)}
        </Disclosure>
      )}
    </>
  );
}

/** What its name does not say of the network's form. */
function formBeside(model: Model, { id, name }: ComparableNetwork) {
  // Joins the name and the form, then cuts off the name and the separator: "Pumps · Weibull"
  // leaves "Weibull". This needs the joined text to begin with the name exactly as it is.
  return joinTitleParts(name, describeConstructForm(constructOfNetwork(model, id)))
    .slice(name.length)
    .replace(/^ · /, '');
}

function kindNote(model: Model, first: ComparableNetwork | undefined) {
  const same = 'Only networks that learn from the same data can be compared.';
  if (!first) return 'Choose two or more learning networks that learn from the same data.';
  // Goes before the general title because networks of more than one kind can be ticked together
  // here, so the title of the first one's kind would not cover them all.
  if (kindsComparable(first.kind, 'dbn'))
    return `Dynamic networks and time series over the same values. ${same}`;
  const preset = learningPreset(constructOfNetwork(model, first.id));
  return `${learningKindTitle(first.kind, preset)} networks. ${same}`;
}
