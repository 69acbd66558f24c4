/*
 * Shows one factor of the record as a card: its usual case or value, where it is asked about, the
 * direction of its effect and the factors it interacts with. FactorCard looks up the parent node
 * by the factor's id and picks the discrete or the numeric fields by the factor's kind. Edits to
 * the factor itself go through the shared change callback, while direction and interactions have
 * their own helpers that take the whole record. Either way the result is a new record handed to
 * onCommit.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeStateValues } from '../../../common/document/nodeTypeClasses';
import type { ElicitationFactor, ElicitationRecord } from '../../../common/document/tableTypes';
import { MutedText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { isDiscreteFactor } from '../../model/elicitation/partitionFactors';
import { Chooser } from '../../tables/forms/Chooser';
import { isNumericKind } from '../fit/answerVerdicts';
import { factorValueWords } from '../record/answerTexts';
import { factorNode } from '../record/questionCases';
import { RangeNote } from './RangeNote';
import { NumberField, NumberListField, SetupField, SeveralChooser, useSetupStyles } from './SetupFields';
import {
  directionOf,
  interactionPartners,
  withDirection,
  withFactor,
  withInteractionPartners,
  withRangeEnd,
} from './setupChanges';
import { CODING_LABELS, DIRECTION_LABELS, SHAPE_LABELS } from './setupLabels';

interface FactorCardProps {
  network: Network;
  record: ElicitationRecord;
  kind: ElicitationKind;
  factor: ElicitationFactor;
  /**
   * Receives the complete record, not just the factor that changed.
   */
  onCommit(record: ElicitationRecord): void;
}

/** How one factor is read, and how it acts. */
export function FactorCard({ network, record, kind, factor, onCommit }: FactorCardProps) {
  const styles = useSetupStyles();
  const { id } = factor;
  const parent = factorNode(network, id);
  // The id stands in for the name when the parent node is not found, here and in the lists below.
  const name = parent?.name ?? id;
  // A factor cannot interact with itself, so it is left out; with a single factor the list is
  // empty and the interaction question is not shown.
  const others = record.parents
    .filter((each) => each.id !== id)
    .map((each) => [each.id, factorNode(network, each.id)?.name ?? each.id] as const);
  const partners = interactionPartners(record, id);
  // A partner that is no longer among the other factors still shows, by its id, instead of
  // vanishing from the text.
  const partnerNames = partners.map((partner) => others.find(([other]) => other === partner)?.[1] ?? partner);
  // Binds the record and the factor's id, so the field groups below can send just the settings
  // they change.
  const change = (changes: object) => onCommit(withFactor(record, id, changes));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be a cell of the grid of cards
    <div role="group" aria-label={`Factor ${name}`} className={styles.card}>
      <div className={styles.line} style={{ marginBottom: 8 }}>
        <span className={styles.title}>{name}</span>
        <MutedText>{factorDescription(factor, parent)}</MutedText>
      </div>
      <div className={styles.fields}>
        {isDiscreteFactor(factor) ? (
          <DiscreteFields {...{ factor, name, parent, change }} />
        ) : (
          <NumberFields {...{ network, factor, name, change }} hasElasticity={isNumericKind(kind)} />
        )}
        {hasDirection(factor, parent) && (
          <SetupField name="Raises or lowers it?">
            <Chooser
              label={`${name} direction`}
              value={directionOf(record, id) ?? 'none'}
              options={DIRECTION_LABELS}
              onChange={(direction) =>
                onCommit(withDirection(record, id, direction === 'none' ? undefined : direction))
              }
            />
          </SetupField>
        )}
        {others.length > 0 && (
          <SetupField name="Its effect changes with another factor?">
            <SeveralChooser
              label={`${name} depends on`}
              placeholder="No, it acts on its own"
              text={`Yes, with ${partnerNames.join(', ')}`}
              options={others}
              chosen={partners}
              onChange={(chosen) => onCommit(withInteractionPartners(record, id, chosen))}
            />
          </SetupField>
        )}
      </div>
    </div>
  );
}

/**
 * Types missing here are described as "labelled".
 */
const TYPE_WORDS: Record<string, string> = { Ranked: 'ranked', Boolean: 'yes / no' };

/**
 * Gives for example "ranked · 5 cases" for a Ranked parent with five states. A discrete factor
 * whose node is not found reads "labelled · 0 cases".
 */
function factorDescription(factor: ElicitationFactor, parent: Node | undefined) {
  if (!isDiscreteFactor(factor)) return 'a number';
  const count = parent ? nodeStateValues(parent).length : 0;
  return `${TYPE_WORDS[parent?.configuration.type ?? ''] ?? 'labelled'} · ${count} cases`;
}

/**
 * Node types whose states have an order, so that "more" of them has a meaning; purely labelled
 * states have none.
 */
const ORDERED_TYPES = ['Ranked', 'DiscreteReal', 'Boolean'];

/** Whether more of the factor can be said to mean more or less of the node. */
export function hasDirection({ kind }: ElicitationFactor, parent: Node | undefined): boolean {
  // A continuous factor has a direction even if its node is not found; a discrete one needs the
  // node's type to tell.
  return kind === 'continuous' || ORDERED_TYPES.includes(parent?.configuration.type ?? '');
}

/**
 * Extract narrows the factor to the variant of the given kind, so each field group sees the
 * settings of its own kind without checking again.
 */
interface FieldsProps<Kind extends ElicitationFactor['kind']> {
  factor: Extract<ElicitationFactor, { kind: Kind }>;
  name: string;
  change(changes: object): void;
}

function DiscreteFields({ factor, name, parent, change }: FieldsProps<'discrete'> & { parent?: Node }) {
  // Without a node there are no options, and the chooser is left with the stored reference as its
  // unknown text.
  const values = parent ? nodeStateValues(parent) : [];
  const type = parent?.configuration.type;
  // The chooser works with strings, so the choice is matched back to the state's own value before
  // it is stored: if the states are the numbers 1 and 2, choosing "2" stores the number 2. Steps
  // are asked for Ranked and DiscreteReal alone, as a Boolean has a single step and labels have no
  // distances.
  return (
    <>
      <SetupField name="Usual case">
        <Chooser
          label={`${name} reference`}
          value={String(factor.reference)}
          options={values.map((value) => [String(value), factorValueWords(parent, value)])}
          unknown={String(factor.reference)}
          onChange={(chosen) => change({ reference: values.find((value) => String(value) === chosen) })}
        />
      </SetupField>
      {(type === 'Ranked' || type === 'DiscreteReal') && (
        <SetupField name="Steps between cases">
          <Chooser
            label={`${name} steps`}
            value={factor.coding ?? 'perState'}
            options={CODING_LABELS}
            onChange={(coding) => change({ coding })}
          />
        </SetupField>
      )}
    </>
  );
}

function NumberFields({
  network,
  factor,
  name,
  change,
  hasElasticity,
}: FieldsProps<'continuous'> & { network: Network; hasElasticity: boolean }) {
  const styles = useSetupStyles();
  // A factor without a stored shape shows as auto; nothing is written until the user chooses.
  const { reference, range, values, shape = 'auto' } = factor;
  // The loglog shape is offered for numeric nodes alone. The chooser below takes its unknown text
  // from the full list, so a stored loglog keeps its label even where it is not on offer.
  const shapes = hasElasticity ? SHAPE_LABELS : SHAPE_LABELS.filter(([each]) => each !== 'loglog');
  // Makes the commit handler for one end of the range. An emptied field gives undefined and is
  // ignored, so one end can be replaced but not removed.
  const setEnd = (end: 'low' | 'high') => (value: number | undefined) => {
    if (value !== undefined) change({ range: withRangeEnd(range, end, value) });
  };
  // The fields treat emptiness differently: an emptied usual value is ignored, since a factor
  // needs one, while an emptied list of values is stored as undefined, which makes the range count
  // again in the note below.
  return (
    <>
      <SetupField name="Usual value">
        <NumberField
          ariaLabel={`${name} typical value`}
          value={reference}
          onCommit={(value) => value !== undefined && change({ reference: value })}
        />
      </SetupField>
      <SetupField name="Range of interest">
        <span className={styles.line} style={{ flexWrap: 'nowrap', width: '100%' }}>
          <NumberField
            ariaLabel={`${name} lowest value of interest`}
            value={range?.[0]}
            onCommit={setEnd('low')}
          />
          to
          <NumberField
            ariaLabel={`${name} highest value of interest`}
            value={range?.[1]}
            onCommit={setEnd('high')}
          />
        </span>
      </SetupField>
      <SetupField name="Also ask at">
        <NumberListField
          ariaLabel={`${name} values to ask at`}
          values={values}
          onCommit={(typed) => change({ values: typed.length ? typed : undefined })}
        />
      </SetupField>
      <div className={styles.wide}>
        <RangeNote network={network} factor={factor} />
      </div>
      <SetupField name="Shape of its effect">
        <Chooser
          label={`${name} shape`}
          value={shape}
          options={shapes}
          unknown={SHAPE_LABELS.find(([each]) => each === shape)?.[1]}
          onChange={(chosen) => change({ shape: chosen })}
        />
      </SetupField>
    </>
  );
}
