/*
 * Edits an expression that is a single function call by giving each open parameter its own field.
 * The stored text is the only source: each render parses it into a token, arguments and an
 * optional truncation window, and each edit joins a changed copy back into text for the owner.
 * That new text then comes down again as the value. Only a field's text that can't be one argument
 * is kept aside, as a draft, because joining it would move the other parameters. Help, notices, a
 * preview and the truncation editor are derived from the same parsed call.
 */
import { makeStyles } from '@fluentui/react-components';
import type { KeyboardEvent } from 'react';
import { isOneArgument, joinCall } from '../../../common/expressions/expressionCall';
import { NODE_ARGUMENT_POSITIONS } from '../../../common/expressions/nodeReferences';
import { MATH_FUNCTIONS } from '../../../common/functions/mathFunctions';
import { lawMassBetween } from '../../../common/laws/lawBins';
import { distributionSupport } from '../../../common/laws/lawCdf';
import { MathText } from '../../kit/text/MathText';
import { MutedText } from '../../kit/text/MutedText';
import { type RefusedText, refusedTextPlace } from '../../model/store/refusedTexts';
import { checkExpression } from '../../rules/expressions/expressionChecks';
import { ExpressionText } from '../../widgets/ExpressionText';
import { useDraft } from '../../widgets/useDraft';
import { NOT_ONE_ARGUMENT } from '../expressionForms/PredictorInput';
import { RankedWeightsForm } from '../expressionForms/RankedWeightsForm';
import { functionHelp } from '../functions/functionHelp';
import { type FunctionPickerEntry, mathCallToken } from '../functions/pickerEntries';
import { ExpressionBox } from './ExpressionBox';
import { useCalculatesByDd } from './ExpressionInput';
import { lockedParameters } from './expressionEditorRules';
import { checkContext } from './expressionLint';
import { GuidedPreview } from './GuidedPreview';
import { type GuidedCall, guidedCall, numbersOf } from './guidedCall';
import { type ExpressionViewProps, ParentNotices } from './ParentNotices';
import { PlaceFunctionPicker } from './PlaceFunctionPicker';
import { TruncationEditor } from './TruncationEditor';
import { windowAfter } from './truncationBounds';

const useStyles = makeStyles({
  fields: { display: 'grid', gap: '8px 12px' },
  echo: { display: 'flex', alignItems: 'center', gap: '8px' },
  caption: {
    flexShrink: 0,
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    color: 'var(--colorNeutralForeground3)',
  },
  expression: {
    flex: 1,
    minWidth: 0,
    fontFamily: 'var(--fontFamilyMonospace)',
    fontVariantLigatures: 'none',
    overflowWrap: 'anywhere',
    userSelect: 'text',
  },
});

interface GuidedExpressionViewProps extends ExpressionViewProps {
  /**
   * While nothing is stored, the owner passes the key of the function to start with, so the fields
   * can be shown before there is an expression.
   */
  functionKey: string;
  /**
   * Together with more than two parents this disables truncation.
   */
  partitioned: boolean;
  /** Tells apart the expressions of one table. */
  position: number;
  onPick(entry: FunctionPickerEntry): void;
}

/** One function of the engine: which, a field for each parameter, and its shape. */
export function GuidedExpressionView(props: GuidedExpressionViewProps) {
  const { place, value, onChange, firstStep, functionKey, partitioned, onPick } = props;
  const { node, scope, offered } = place;
  const styles = useStyles();
  // Parsed anew from the value, so nothing here has to be kept in step with the store.
  const call = guidedCall(place, functionKey, value);
  const { token, names, args, window } = call;
  // Changes replace whole members of the call: an edit of one argument must pass the full list,
  // and a window of undefined removes the truncation.
  const write = (changes: Partial<GuidedCall>) => onChange(guidedText({ ...call, ...changes }));

  const isFormula = token === 'Arithmetic';
  // For a formula the first argument is its whole text. The recipe is the math function that it
  // calls, and null if there is none; the picker then shows "Formula".
  const recipe = isFormula ? mathCallToken(args[0]) : null;
  // Formulas take their help from the math functions, laws from the engine's descriptions. A
  // formula without a recipe finds no entry and shows no help.
  const help = isFormula
    ? MATH_FUNCTIONS.find(({ name }) => name === recipe)?.summary
    : functionHelp(token).description;
  // Keyed by parameter name. These parameters get no field, but they stay in the arguments and are
  // written along with the rest.
  const locked = lockedParameters(place, functionKey);
  const isRanked = node.configuration.type === 'Ranked';
  // This is -1 for a function without a parameter called Mean, so the index may be used only in
  // the branch for a ranked TNormal below.
  const mean = names.indexOf('Mean');
  // Without numbers the truncation editor gets no function for the mass between two bounds.
  const numbers = numbersOf(args);
  // The support before an edit. When arguments change, it goes to windowAfter together with the
  // support of the new ones, so that an existing window can be adapted to the move.
  const support = supportOf(token, args);
  return (
    <>
      <ParentNotices {...props} />
      {!value.trim() && (
        <MutedText>Not stored yet: pick a function or change a parameter to define the node by it.</MutedText>
      )}
      {offered.length > 1 && (
        <PlaceFunctionPicker
          place={place}
          value={functionKey}
          label={isFormula ? (recipe ?? 'Formula') : undefined}
          activeRecipeName={recipe}
          opensForNew={!firstStep}
          onPick={onPick}
        />
      )}
      {help && (
        <div>
          <MathText text={help} />
        </div>
      )}
      {Object.keys(locked).length > 0 && (
        <MutedText>
          {isRanked
            ? 'Mean and variance are on the ranked 0–1 scale; the bounds are fixed at 0 and 1.'
            : 'Some parameters are fixed by this node type.'}
        </MutedText>
      )}
      {isRanked && token === 'TNormal' && (
        <>
          <div>
            Set the mean directly below, or build it as a weighted combination of this node’s ranked parents:
          </div>
          <RankedWeightsForm
            parents={scope.parents.filter(({ type }) => type === 'Ranked')}
            current={args[mean] ?? ''}
            onApply={(text) => write({ args: args.with(mean, text) })}
          />
        </>
      )}
      <ParameterFields
        {...props}
        call={call}
        onArgs={(next) =>
          write({ args: next, window: window && windowAfter(window, support, supportOf(token, next)) })
        }
      />
      <GuidedPreview node={node} call={call} firstStep={firstStep} />
      <div className={styles.echo}>
        <span className={styles.caption}>FORMULA</span>
        <ExpressionText expr={guidedText(call)} round className={styles.expression} />
        {call.truncatable && (
          <TruncationEditor
            window={window}
            parents={scope.parents}
            variables={scope.variables}
            disabledReason={
              partitioned && scope.parents.length > 2
                ? 'A partitioned table with more than two parents cannot be truncated.'
                : undefined
            }
            onApply={(next) => write({ window: next })}
            massIn={numbers && ((lower, upper) => lawMassBetween(token, numbers, lower, upper))}
            support={support}
          />
        )}
      </div>
    </>
  );
}

/** The law's own ends, as far as its parameters are numbers. */
function supportOf(token: string, args: readonly string[]) {
  // Blank text has to become NaN explicitly, since Number("") is 0 and would pass for a real
  // parameter. The texts "0", "" and "A + 1" give 0, NaN and NaN.
  return distributionSupport(
    token,
    args.map((text) => (text.trim() ? Number(text) : Number.NaN)),
  );
}

function guidedText({ token, args, window }: GuidedCall) {
  // The bounds of a window follow the function's own arguments: arguments 0 and 1 with a window
  // from -2 to 2 are joined as 0, 1, -2, 2.
  return joinCall(token, [...args, ...(window ?? [])]);
}

interface ParameterFieldsProps extends GuidedExpressionViewProps {
  call: GuidedCall;
  /**
   * Gets the complete list, including the locked parameters.
   */
  onArgs(args: string[]): void;
}

/**
 * Lays out one box per open parameter and checks each text on its own. A text that fits goes up
 * through onArgs; one that doesn't is kept as a draft and shown with its error instead of the
 * stored argument.
 */
function ParameterFields({
  place,
  network,
  value,
  functionKey,
  firstStep,
  position,
  call,
  onArgs,
}: ParameterFieldsProps) {
  const { scope } = place;
  const { token, names, args } = call;
  const styles = useStyles();
  const context = checkContext(scope, useCalculatesByDd());
  const locked = lockedParameters(place, functionKey);
  /** A text that would change the other parameters stays in its field until they or it are changed. */
  const [refused, setRefused] = useDraft<RefusedText>(
    refusedTextPlace(network.id, place.node.id, { firstStep, position }),
  );
  // The refusal holds only as long as the expression it was typed against is stored. Once another
  // parameter changes that text, the field shows its stored argument again.
  const isRefused = (i: number) => refused?.at === i && refused.formula === value;
  // Keeps the positions in the full list, not the names: with three parameters of which the first
  // is locked this is [1, 2], so an edit still replaces the right argument.
  const open = names.flatMap((name, i) => (name in locked ? [] : i));
  // The first step is left out even for a lagged scope.
  const isDynamic = !!scope.lagged && !firstStep;
  /** Two stand in a row where both have room for more than their menus. */
  const least = isDynamic ? 170 : 120;
  // In brackets, as a distribution cannot stand inside another one. A node that is read as a whole needs no link.
  const errorIn = (text: string, i: number) =>
    text.trim()
      ? checkExpression(`(${text})`, context).find(
          ({ severity, code }) =>
            severity === 'error' &&
            !(code === 'expr.unlinked-parent' && NODE_ARGUMENT_POSITIONS[token]?.includes(i)),
        )?.message
      : undefined;
  // With several fields a column takes at least half the width less 6px, half of the 12px gap, so
  // there are never more than two. At 300px that half is 144px: enough for two columns at a least
  // width of 120, but not at 170, where the fields stack. The outer min keeps a column from
  // overflowing a very narrow panel.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the fields inside have the focus
    <div
      className={styles.fields}
      onKeyDown={goToNextField}
      style={{
        gridTemplateColumns: `repeat(auto-fit, minmax(min(100%, max(${least}px, ${open.length > 1 ? '50% - 6px' : '100%'})), 1fr))`,
      }}
    >
      {open.map((i) => (
        <ExpressionBox
          key={`${token} ${i}`}
          label={token === 'Arithmetic' ? 'Expression' : names[i]}
          value={isRefused(i) ? refused!.text : args[i]}
          error={isRefused(i) ? NOT_ONE_ARGUMENT : errorIn(args[i], i)}
          parents={scope.parents}
          variables={scope.variables}
          mathFunctions={scope.mathFunctions}
          dynamic={isDynamic}
          lags={scope.lags}
          hint={functionHelp(token).parameters?.[i]}
          onCommit={(text) => {
            // A text like "1, 2" would turn into two arguments in the joined call and shift those
            // after it.
            const fits = isOneArgument(text);
            // A text that fits also clears an earlier refusal, whichever field that belonged to.
            setRefused(fits ? undefined : { at: i, text, formula: value });
            // The method with() returns a copy, so the parsed call stays as it is for the rest of
            // this render.
            if (fits) onArgs(args.with(i, text));
          }}
        />
      ))}
    </div>
  );
}

/** Tab goes from field to field; Shift+Tab also leads over the menus between them. */
function goToNextField(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== 'Tab' || event.shiftKey) return;
  // Collected at each key press, because another function brings other fields.
  const fields = [...event.currentTarget.querySelectorAll('input')];
  const at = fields.indexOf(event.target as HTMLInputElement);
  // From a menu button (-1) or from the last field, Tab keeps its usual effect, so the keyboard
  // can still leave the form.
  if (at < 0 || !fields[at + 1]) return;
  // Otherwise the browser would move the focus on from here, to the menus between the fields.
  event.preventDefault();
  fields[at + 1].select();
  // Moving the focus blurs the field that is left, and that commits its text.
  fields[at + 1].focus();
}
