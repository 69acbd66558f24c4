/*
 * Shows text with embedded formulas and improves them once the typesetter is available. The text
 * is split into plain and formula segments; a formula is first written in ordinary characters, and
 * its presence triggers the loading. When loading succeeds, a state change draws the component
 * again, now with typeset markup. Copying from within the component puts a plain-text version on
 * the clipboard.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type CSSProperties, memo, useEffect, useMemo, useState } from 'react';
import { latexToText } from './latexToText';
import { mathToPlainText, splitMathWithTrail } from './mathMarkup';
import { loadMathTypesetter, mathTypesetter, typesetMath } from './mathTypesetter';

const useStyles = makeStyles({
  text: {
    '& .katex': { fontSize: '1.08em' },
    '& .mt-tall': { display: 'inline-block', verticalAlign: 'middle', margin: '2px 0' },
  },
  whole: { whiteSpace: 'nowrap' },
});

/** Text with formulas between "$" signs: in plain characters at first, typeset once the typesetter is there. */
export const MathText = memo(function MathText({ text, style }: { text?: string; style?: CSSProperties }) {
  const styles = useStyles();
  const segments = useMemo(() => splitMathWithTrail(text ?? ''), [text]);
  const hasMath = segments.some(({ math }) => math);
  const typesetter = useMathTypesetter(hasMath);
  // This return has to stay below the hooks, because React needs them to run in the same order on
  // every drawing.
  if (!text) return null;
  return (
    <span
      className={mergeClasses('zorvik-math', styles.text)}
      style={style}
      onCopy={
        hasMath
          ? (event) => {
              // What is copied with the text around it stays together.
              const copied = document.getSelection();
              const range = copied?.rangeCount ? copied.getRangeAt(0) : undefined;
              // A selection that reaches beyond this element is left to the browser's own copying.
              if (!range || !event.currentTarget.contains(range.commonAncestorContainer)) return;
              // Without this the browser would put its own selection on the clipboard instead of
              // the data set below, which covers the whole text even if a part is selected.
              event.preventDefault();
              event.clipboardData.setData('text/plain', mathToPlainText(text));
            }
          : undefined
      }
    >
      {segments.map((segment, i) => {
        if (!segment.math) return segment.text;
        // Serves twice: as the visible text before typesetting, and afterwards as the label for
        // screen readers.
        const plain = latexToText(segment.text).trim();
        const formula = typesetter ? (
          <span
            key={i}
            role="math"
            aria-label={plain}
            // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes the text that it is given
            dangerouslySetInnerHTML={{ __html: typesetMath(typesetter, segment.text) }}
          />
        ) : (
          <span key={i}>{plain}</span>
        );
        // The span without wrapping prevents a line break between the formula and its trail.
        return segment.trail ? (
          <span key={i} className={styles.whole}>
            {formula}
            {segment.trail}
          </span>
        ) : (
          formula
        );
      })}
    </span>
  );
});

function useMathTypesetter(wanted: boolean) {
  // The count itself is not read; changing it makes the component draw again and ask for the
  // typesetter anew.
  const [, drawAgain] = useState(0);
  const typesetter = mathTypesetter();
  const missing = wanted && !typesetter;
  useEffect(() => {
    if (!missing) return;
    // Cleared on unmounting, so that a load finishing later doesn't update a component that is
    // gone.
    let shown = true;
    loadMathTypesetter().then(
      () => shown && drawAgain((count) => count + 1),
      // The formulas then stay in plain characters.
      () => {},
    );
    return () => {
      shown = false;
    };
  }, [missing]);
  return typesetter;
}
