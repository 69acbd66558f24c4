/*
 * Shows one section of an elicitation record as a chart and turns what is done there into changed
 * records. The section joins the record, the factor across the chart and the case at which the
 * other factors are held; helpers read the points and curves out of it and work changes into it.
 * Moves under way go to onDraft, while finished moves, added or removed points and sketches go to
 * onCommit. Nothing is stored here, so the owner has to pass the changed record, factor or case
 * back in for it to show.
 */
import { Button, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationFactor, ElicitationRecord, FactorValue } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { MutedText } from '../../kit/text/MutedText';
import { continuousFactorRange } from '../../model/elicitation/elicitationRecord';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { isPartFixed } from '../../model/elicitation/partitionFactors';
import { isNumericKind } from '../fit/answerVerdicts';
import type { AnswersFit } from '../fit/elicitationClient';
import { factorValueWords } from '../record/answerTexts';
import { askedReference, partKeyOf, partLabel } from '../record/elicitationParts';
import { factorNode, factorValues, referenceConfig } from '../record/questionCases';
import { AnswerChart } from './AnswerChart';
import {
  answerPoints,
  factorAxisRange,
  fittedPoints,
  isAtReference,
  isContinuousFactor,
  type Section,
  sectionAnswers,
  withoutPoint,
  withPointChanged,
  withSketch,
} from './answersAcrossFactor';

const useStyles = makeStyles({
  root: { display: 'flex', flexDirection: 'column', gap: '8px', fontSize: '12px', lineHeight: '16px' },
  pickers: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px 12px' },
  picker: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  choice: { minWidth: '120px' },
});

interface DrawAcrossFactorProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  kind: ElicitationKind;
  fit: AnswersFit | undefined;
  /** The factor across the chart. */
  drawParent: string | undefined;
  /** Where the other factors are held. */
  context: ElicitationCase;
  onDrawParent(id: string): void;
  /**
   * Gets the whole case, with the other held factors as they were.
   */
  onContext(config: ElicitationCase): void;
  /** The record while a point moves. */
  onDraft(record: ElicitationRecord): void;
  /**
   * Also called straight away, with no draft before it, for a point added or removed and for a
   * sketch.
   */
  onCommit(record: ElicitationRecord): void;
}

/** The answers along a factor that is a number, drawn and changed on a chart. */
export function DrawAcrossFactor(props: DrawAcrossFactorProps) {
  const { network, node, record, kind, fit, drawParent, context, onContext, onDraft, onCommit } = props;
  const styles = useStyles();
  const factors = record.parents.filter(isContinuousFactor);
  // If the chosen factor is not set, or is not among those that can be drawn, the first one takes
  // its place; the result is undefined just when there are none.
  const factor = factors.find(({ id }) => id === drawParent) ?? factors[0];
  // The styles hook has to stay above this return, as React needs the same hooks in each render.
  if (!factor || !(kind === 'binary' || isNumericKind(kind))) return null;

  const section: Section = { node, kind, record, factor, context };
  // Such answers are joined by a line. They also lose their whiskers, unless the kind is binary,
  // which is tested first and keeps its range.
  const isFunction = record.model.family === 'function';
  // Decides on the ghost, which would only repeat the curve when the context is the usual case.
  // The button back to the reference makes its own comparison, with the case it leads to.
  const isUsual = isAtReference(section);
  const start = askedReference(network, record);
  // Follows the context, so a change in a picker can lead into another part, even one that is
  // fixed and shows a sentence in place of the chart.
  const part = partKeyOf(record, context);
  const answers = sectionAnswers(section);
  // Away from the usual case a curve with no answer beside it is held back and a note takes its
  // place; the ghost stays for comparison. At the usual case the curve is drawn even without
  // answers.
  const awaitsPoint = !isUsual && !answers.length;
  const name = factorNode(network, factor.id)?.name ?? factor.id;
  // Gathered to decide on the log axis, which has no place for zero or less. Answers of 3, 20 and
  // 0 give a linear axis even if the record asks for log; with no answers at all the record's own
  // choice stands.
  const numbers = answers
    .flatMap(({ typical, low10, high10, high100, value }) => [typical, low10, high10, high100, value])
    .filter((value) => value !== undefined);
  return (
    <div className={styles.root}>
      <div className={styles.pickers}>
        <FactorPicker {...props} factors={factors} factor={factor} />
        {record.parents
          .filter(({ id }) => id !== factor.id)
          .map((held) => (
            <HeldAtPicker
              key={held.id}
              network={network}
              factor={held}
              context={context}
              onContext={onContext}
            />
          ))}
        {!isAtReference(section, start) && (
          <Button size="small" onClick={() => onContext(start)}>
            Back to the reference
          </Button>
        )}
      </div>
      {isPartFixed(record, part) ? (
        <MutedText>
          {partLabel(network, record, { key: part, states: context })} always has one value, so it has no
          answers to draw.
        </MutedText>
      ) : (
        <>
          <AnswerChart
            ariaLabel={`${node.name} by ${name}`}
            xAxis={{ ...factorAxisRange(factor), label: name }}
            yAxis={
              kind === 'binary'
                ? { kind: 'probability' }
                : {
                    kind: 'value',
                    label: node.name,
                    log: record.scale === 'log' && numbers.every((value) => value > 0),
                    bounds: continuousFactorRange(node),
                    isCount: kind === 'integer',
                  }
            }
            points={answerPoints(network, section, fit)}
            curve={awaitsPoint ? [] : fittedPoints(section, context, fit)}
            curveNote={awaitsPoint ? 'The fitted line appears once you have placed a point here' : undefined}
            ghost={isUsual ? [] : fittedPoints(section, referenceConfig(record), fit)}
            whiskers={kind === 'binary' ? 'range' : isFunction ? 'none' : 'quantiles'}
            connect={isFunction}
            onChange={(x, patch, final) => (final ? onCommit : onDraft)(withPointChanged(section, x, patch))}
            onAdd={(x, y) => onCommit(withPointChanged(section, x, { y }))}
            onRemove={(x) => onCommit(withoutPoint(section, x))}
            onSketch={(points) => onCommit(withSketch(section, points))}
          />
          <MutedText>
            Click to add a point, or sketch a line and it becomes points. Drag a point to move it;
            double-click to remove it. Arrow keys nudge the selected point.
          </MutedText>
        </>
      )}
    </div>
  );
}

interface FactorPickerProps extends DrawAcrossFactorProps {
  factors: ElicitationFactor[];
  factor: ElicitationFactor;
}

/**
 * Names are for display and the choice goes by id, so two factors with the same name stay apart. A
 * selection without a value is not passed on.
 */
function FactorPicker({ network, factors, factor, onDrawParent }: FactorPickerProps) {
  const styles = useStyles();
  const nameOf = (id: string) => factorNode(network, id)?.name ?? id;
  return (
    <span className={styles.picker}>
      Across
      <Dropdown
        size="small"
        className={styles.choice}
        aria-label="Factor across the chart"
        value={nameOf(factor.id)}
        selectedOptions={[factor.id]}
        onOptionSelect={(_, { optionValue }) => optionValue && onDrawParent(optionValue)}
      >
        {factors.map(({ id }) => (
          <Option key={id} value={id}>
            {nameOf(id)}
          </Option>
        ))}
      </Dropdown>
    </span>
  );
}

interface HeldAtPickerProps {
  network: Network;
  factor: ElicitationFactor;
  context: ElicitationCase;
  onContext(config: ElicitationCase): void;
}

/**
 * The dropdown deals in strings, but a factor value can be a number. The options therefore carry
 * their index in the list, and the chosen index brings back the value with its type intact.
 */
function HeldAtPicker({ network, factor, context, onContext }: HeldAtPickerProps) {
  const styles = useStyles();
  const parent = factorNode(network, factor.id);
  const name = parent?.name ?? factor.id;
  const values = heldAtValues(network, factor);
  const words = (value: FactorValue) =>
    factorValueWords(parent, value) + (value === factor.reference ? ' (reference)' : '');
  // A factor that the context does not mention counts as held at its reference. A held value
  // outside the list is still shown in words, but its index of -1 marks no option as selected.
  const held = entryOf(context, factor.id) ?? factor.reference;
  return (
    <span className={styles.picker}>
      {name}
      <Dropdown
        size="small"
        className={styles.choice}
        aria-label={`${name} held at`}
        value={words(held)}
        selectedOptions={[String(values.indexOf(held))]}
        onOptionSelect={(_, { optionValue }) =>
          onContext({ ...context, [factor.id]: values[Number(optionValue)] })
        }
      >
        {values.map((value, i) => (
          <Option key={String(value)} value={String(i)}>
            {words(value)}
          </Option>
        ))}
      </Dropdown>
    </span>
  );
}

/** A number is held at one of the values that are asked about. */
function heldAtValues(network: Network, factor: ElicitationFactor): FactorValue[] {
  // Factors that are not continuous have a list of values already, and its order is kept.
  if (!isContinuousFactor(factor)) return factorValues(network, factor.id);
  const { reference, values = [], range = [] } = factor;
  // With reference 20, values 10, 20 and 30 and a range from 0 to 100, this gives 0, 10, 20, 30,
  // 100. The set drops the second 20, which would otherwise make two options with the same key.
  // The comparison is needed because a plain sort goes by text and puts 100 before 20.
  return [...new Set([reference, ...values, ...range])].sort((one, other) => one - other);
}
