import { unwrapArithmetic, wrapInToken } from '../../../common/expressions/expressionCall';
import { MutedText } from '../../kit/text/MutedText';
import { ExpressionInput } from './ExpressionInput';
import { type ExpressionViewProps, ParentNotices } from './ParentNotices';

/** The expression of a node with numbers, as a text. */
export function RawExpressionView(props: ExpressionViewProps) {
  return (
    <>
      <ParentNotices {...props} />
      <WholeExpressionInput {...props} />
      <MutedText>
        References parents by id · applies on blur / Enter. A distribution (e.g. Normal(0, 4)) can be typed
        directly; anything else is treated as a formula.
      </MutedText>
    </>
  );
}

interface WholeExpressionInputProps
  extends Pick<ExpressionViewProps, 'place' | 'value' | 'onChange' | 'firstStep'> {
  placeholder?: string;
}

/** A line for all of the expression, without the call that only carries it. */
export function WholeExpressionInput({
  place: { scope },
  value,
  onChange,
  firstStep,
  placeholder,
}: WholeExpressionInputProps) {
  const shown = unwrapArithmetic(value);
  return (
    <ExpressionInput
      {...scope}
      value={shown}
      noTimePicker={firstStep}
      autocomplete={false}
      placeholder={placeholder}
      onCommit={(text) => {
        // The editor also reports a text that was only looked at.
        if (text === shown) return;
        const expression = wrapInToken(text, scope.wrapToken!, scope.allTokens);
        if (expression !== value.trim()) onChange(expression);
      }}
    />
  );
}
