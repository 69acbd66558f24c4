/*
 * Renders an expression as coloured, spaced tokens for reading. The text is unwrapped and passed
 * through displayTruncationBounds, then split into tokens, with numbers formatted on the way;
 * Token draws each piece. A shortened number carries its full form in a tooltip, so the reader can
 * still get at it.
 */
import { type CSSProperties, Fragment, memo, useMemo } from 'react';
import { unwrapArithmetic } from '../../common/expressions/expressionCall';
import { AppTooltip } from '../kit/controls/Tooltips';
import {
  type DisplayToken,
  type DisplayTokenKind,
  displayTruncationBounds,
  tokenizeExpressionForDisplay,
} from '../rules/expressions/displayTokens';
import {
  formatExpressionNumber,
  numberFormatForExpressions,
  type ShownNumber,
} from '../rules/expressions/numberDisplay';

/** A number of so few characters is never shortened. */
const SHORT_NUMBER = 8;

const KIND_STYLES: Record<DisplayTokenKind, CSSProperties> = {
  text: {},
  fn: { color: 'var(--colorBrandForeground1)', fontWeight: 600 },
  ident: { color: 'var(--colorPaletteBerryForeground1)' },
  num: { color: 'var(--colorNeutralForeground1)' },
  op: { color: 'var(--colorNeutralForeground3)' },
  comma: { color: 'var(--colorNeutralForeground4)' },
  punct: { color: 'var(--colorNeutralForeground4)' },
};

interface ExpressionTextProps {
  expr: string;
  format?: (x: number) => ShownNumber;
  /** Shortens the numbers to what still tells them apart. */
  round?: boolean;
  className?: string;
  style?: CSSProperties;
}

/** An expression to read: without its wrapper, coloured by kind, with room around its operators. */
export const ExpressionText = memo(function ExpressionText({
  expr,
  format,
  round,
  className,
  style,
}: ExpressionTextProps) {
  // A format given by the caller wins over round. It is also a dependency, so a function created
  // anew on each render makes the tokens be computed again each time.
  const tokens = useMemo(() => {
    const text = displayTruncationBounds(unwrapArithmetic(expr));
    return tokenizeExpressionForDisplay(text, format ?? (round ? roundingFormat(text) : undefined));
  }, [expr, format, round]);
  return (
    <span className={className} style={style}>
      {tokens.map((token, i) => (
        <Fragment key={i}>
          <Token token={token} />
          {token.kind === 'comma' && <wbr />}
        </Fragment>
      ))}
    </span>
  );
});

/**
 * The display format is worked out once from the whole text and then shared by its numbers. A
 * number whose full form has 8 characters or fewer is shown in full: 0.12345 has 7 and stays,
 * while 0.1234567 has 9 and keeps whatever shortening the format gave it.
 */
function roundingFormat(text: string) {
  const display = numberFormatForExpressions([text]);
  return (x: number) => {
    const shown = formatExpressionNumber(x, display);
    return shown.full.length <= SHORT_NUMBER ? { ...shown, text: shown.full, shortened: false } : shown;
  };
}

function Token({ token }: { token: DisplayToken }) {
  const { kind, text, full, shortened, spaced, tight, padLeft, padRight } = token;
  const gap = tight ? '0.22em' : '0.5em';
  // Later spreads win, so a spaced token loses the colour of its kind to the stronger one. A comma
  // with padRight gets its own 0.3em, whether or not it is tight.
  const style: CSSProperties = {
    ...KIND_STYLES[kind],
    ...(spaced && { color: 'var(--colorNeutralForeground1)', fontWeight: 700 }),
    ...(padLeft && { paddingLeft: gap }),
    ...(padRight && { paddingRight: kind === 'comma' ? '0.3em' : gap }),
  };
  if (!shortened) return <span style={style}>{text}</span>;
  return (
    <AppTooltip content={full} relationship="description">
      <span style={{ ...style, borderBottom: '1px dotted currentColor', cursor: 'help' }}>{text}</span>
    </AppTooltip>
  );
}
