/*
 * Draws the setup form of one node's elicitation record, from the reading of each factor to the
 * way the factors combine and the splitting of the table. The panel gets the record through its
 * props and hands them on to its parts. A part never edits the record in place: it builds a
 * changed copy and passes it to onCommit, so the next render starts from what was committed.
 * Numeric kinds go through CurveFields and the closing note on ranges, the other kinds through
 * LinkFields.
 */
import { Checkbox, makeStyles } from '@fluentui/react-components';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { isDiscreteFactor } from '../../model/elicitation/partitionFactors';
import { Chooser } from '../../tables/forms/Chooser';
import { isNumericKind } from '../fit/answerVerdicts';
import { useElicitationFamilies } from '../fit/distributionFamilies';
import { formatThreeSignificant } from '../record/answerTexts';
import { factorNode, rangeOf } from '../record/questionCases';
import { DistributionChooser, FamilyExtraQuestions } from './CurveShapeChooser';
import { FactorCard } from './FactorCard';
import { spreadNote } from './familyTexts';
import { PartitionsCard } from './PartitionsCard';
import { SetupField, SetupStepHeading, SeveralChooser, useSetupStyles } from './SetupFields';
import {
  BINARY_LINK_LABELS,
  LET_ANSWERS_DECIDE,
  PHRASING_LABELS,
  RANKED_LINK_LABELS,
  SPREAD_LABELS,
} from './setupLabels';
import type { SetupProps } from './setupProps';

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', gap: '10px' },
  cards: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(min(380px, 100%), 1fr))',
    gap: '10px',
  },
});

/** How the factors are read and how they act on the node. */
export function ElicitationSetupPanel(props: SetupProps) {
  const { network, node, record, kind, onCommit } = props;
  // Both style hooks run before the early return below, because React needs the same hooks in the
  // same order on every render.
  const styles = useStyles();
  const setup = useSetupStyles();
  const hasFactors = record.parents.length > 0;
  // A numeric node without parents still has a curve to choose, so just the other kinds stop here.
  // This also means that LinkFields is never shown for a node without factors.
  if (!hasFactors && !isNumericKind(kind))
    return (
      <MutedText>
        {node.name} has no parents: one question, and its answer is the table as it stands.
      </MutedText>
    );
  // Step numbers depend on the factors: with factors the cards are step 1 and this section step 2,
  // without them this section is step 1. PartitionsCard numbers its heading 3 outright, which fits
  // because it shows nothing unless some factor is discrete, and then steps 1 and 2 are both
  // there.
  return (
    <div className={styles.panel}>
      {hasFactors && (
        <>
          <SetupStepHeading
            n={1}
            title="The factors"
            hint="Every question starts from each factor’s usual case and changes one thing at a time."
          />
          <div className={styles.cards}>
            {record.parents.map((factor) => (
              <FactorCard key={factor.id} {...{ network, record, kind, factor, onCommit }} />
            ))}
          </div>
        </>
      )}
      <SetupStepHeading
        n={hasFactors ? 2 : 1}
        title={hasFactors ? 'How the factors act' : `How ${node.name} varies`}
      />
      <div className={setup.card}>
        <div className={setup.fields}>
          {isNumericKind(kind) ? <CurveFields {...props} /> : <LinkFields {...props} />}
        </div>
      </div>
      {isNumericKind(kind) && <RangeNote network={network} record={record} />}
      <PartitionsCard {...props} />
    </div>
  );
}

/** How the factors of a node with states combine. */
function LinkFields({ network, node, record, kind, onCommit }: SetupProps) {
  const { link } = record.model;
  // Copies both the record and its model, so the other model settings survive a change of link.
  const setLink = (chosen: string) => onCommit({ ...record, model: { ...record.model, link: chosen } });
  // Nothing to choose for a discrete node: the text just names its first state as the one the odds
  // are taken against. Reordering the states therefore changes this sentence.
  if (kind === 'discrete')
    return (
      <SetupField name="How the factors act" wide>
        <span>Each state’s odds against {node.configuration.states?.[0]} move with the factors.</span>
      </SetupField>
    );
  // A ranked node has its own list of functions. A stored link outside that list is given the "let
  // the answers decide" text.
  if (kind === 'ranked')
    return (
      <SetupField name="How the factors combine">
        <Chooser
          label="Ranked function"
          value={link}
          options={RANKED_LINK_LABELS}
          unknown={LET_ANSWERS_DECIDE}
          onChange={setLink}
        />
      </SetupField>
    );
  // Only something that happens or doesn't can be a cause on its own.
  const canCause = record.parents.every(
    ({ id }) => factorNode(network, id)?.configuration.type === 'Boolean',
  );
  // The noisyOr option is left out as soon as one parent is not Boolean, or its node is not found.
  // A record may still hold noisyOr from before such a parent was added, so the unknown text is
  // looked up in the full label list, not the filtered one; a link in neither falls back to "let
  // the answers decide".
  return (
    <>
      <SetupField name="How the factors combine">
        <Chooser
          label="How the factors combine"
          value={link}
          options={BINARY_LINK_LABELS.filter(([each]) => canCause || each !== 'noisyOr')}
          unknown={BINARY_LINK_LABELS.find(([each]) => each === link)?.[1] ?? LET_ANSWERS_DECIDE}
          onChange={setLink}
        />
      </SetupField>
      <SetupField name="The facilitator types effects as">
        <Chooser
          label="How effects are typed"
          value={record.phrasing ?? 'frequency'}
          options={PHRASING_LABELS}
          onChange={(phrasing) => onCommit({ ...record, phrasing })}
        />
      </SetupField>
    </>
  );
}

/** What a numeric node varies by, and by how much. */
function CurveFields({ network, node, record, kind, onCommit }: SetupProps) {
  const styles = useSetupStyles();
  const served = useElicitationFamilies();
  // Older or fresh records may lack the spread settings; a missing spread counts as shared and a
  // missing list as empty, without writing either back.
  const { family, spread = 'shared', spreadParents = [] } = record.model;
  const isFunction = family === 'function';
  // Pairs of id and shown name, the form the choosers take as options. A factor whose node is not
  // found shows its id.
  const factors = record.parents.map(({ id }) => [id, factorNode(network, id)?.name ?? id] as const);
  // Merges over the model of the record as rendered. Two calls in one handler would both start
  // from that same record, so the second would drop the first one's changes; pass them together
  // instead.
  const setModel = (changes: Partial<ElicitationRecord['model']>) =>
    onCommit({ ...record, model: { ...record.model, ...changes } });
  // Keeps spreadParents in the model just while the spread goes by parents. Going from byParents
  // with ['a'] to shared removes the list, and going back starts with an empty one. When byParents
  // is false, spreading it adds nothing.
  const setSpread = (chosen: 'shared' | 'byParents') => {
    const { spreadParents: _, ...model } = record.model;
    const byParents = chosen === 'byParents' && { spreadParents };
    onCommit({ ...record, model: { ...model, spread: chosen, ...byParents } });
  };
  // The second argument tells whether a numeric factor is among those the spread varies with;
  // discrete ones do not count here.
  const note = spreadNote(
    family,
    record.parents.some((factor) => !isDiscreteFactor(factor) && spreadParents.includes(factor.id)),
  );
  // With the function family the spread question and the checkbox for cases with none both
  // disappear, but their stored settings stay in the record. The checkbox is further limited to
  // integer nodes.
  return (
    <>
      <SetupField
        name={
          factors.length
            ? `When a factor changes, does ${node.name} change by a proportion or by an amount?`
            : `${node.name}’s curve`
        }
      >
        <DistributionChooser {...{ record, kind, served, onCommit }} />
      </SetupField>
      {!isFunction && (
        <SetupField name="Is the uncertainty about the same, relative to the value, in every case?">
          <Chooser label="Spread" value={spread} options={SPREAD_LABELS} onChange={setSpread} />
          {spread === 'byParents' && (
            <>
              <SeveralChooser
                label="Spread varies with"
                placeholder="Choose factors"
                options={factors}
                chosen={spreadParents}
                onChange={(chosen) => setModel({ spreadParents: chosen })}
              />
              {note && <WarningText>{note}</WarningText>}
            </>
          )}
        </SetupField>
      )}
      <div className={`${styles.line} ${styles.wide}`}>
        <FamilyExtraQuestions {...{ record, served, factors, onCommit }} />
        {kind === 'integer' && !isFunction && (
          <Checkbox
            label="Many cases have none at all"
            checked={!!record.model.hurdle}
            onChange={(_, { checked }) => setModel({ hurdle: checked === true })}
          />
        )}
      </div>
    </>
  );
}

/**
 * Sums up the ranges of the numeric factors under a numeric node's curve. It is separate from the
 * component of the same name that the factor cards import, which compares one factor's range with
 * its usual values.
 */
function RangeNote({ network, record }: Pick<SetupProps, 'network' | 'record'>) {
  // Discrete factors return an empty array, which flatMap drops: two numeric factors and one
  // discrete give two texts.
  const ranges = record.parents.flatMap((factor) => {
    if (isDiscreteFactor(factor)) return [];
    const [low = 0, high = 0] = rangeOf(factor) ?? [];
    const name = factorNode(network, factor.id)?.name ?? factor.id;
    return `${name}: ${formatThreeSignificant(low)} to ${formatThreeSignificant(high)}`;
  });
  // With discrete factors alone, or none, there is no range to speak of and the note is left out.
  if (!ranges.length) return null;
  return (
    <MutedText>
      Values outside a factor’s range are not asked about; beyond it the table goes on as the answers inside
      it suggest, and warns ({ranges.join('; ')}).
    </MutedText>
  );
}
