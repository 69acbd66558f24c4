/*
 * Checks how answers pass between text and numbers: typed counts and ratios, cell texts, pasted
 * tables, the picture of an answer and the rendered grid. The tables of cases pin down the edges,
 * such as blank against unreadable input and probabilities at the ends of the range.
 */
import { SSRProvider } from '@fluentui/react-components';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { planAllQuestions } from '../record/questionPlan';
import { answered, elicitedFamily, labelled, yesNo } from '../testing/elicitedFamily';
import { AnswerGrid } from './AnswerGrid';
import { parseOutOf100, parseYesNoCell, tailNote, yesNoCellText } from './answerCellTexts';
import { answerPictureSvg } from './answerPicture';
import { answerTsv, parsePastedAnswer } from './pastedAnswer';

// A blank gives undefined, but an unreadable text gives NaN, and callers tell the two apart. A
// comma makes a plain number unreadable, whereas "1 in 1,000" goes through the probability parser,
// which takes it as a thousand: 0.001, or 0.1 out of 100.
test.each([
  ['', undefined],
  ['0.3', 0.3],
  ['1 in 4', 25],
  ['1,0', NaN],
  ['1,200', NaN],
  ['1 in 1,000', 0.1],
  ['abc', NaN],
  ['5 in 2', NaN],
])('the count %j reads as %s out of 100', (text, count) => {
  // toBe treats NaN as equal to NaN, so the unreadable cases need no test of their own.
  expect(parseOutOf100(text)).toBe(count);
});

// Results are kept off 0 and 1: a count of 0 gives 0.001, and 8 times 0.2 would be 1.6 but gives
// 0.999. For odds, a baseline of 0.5 has odds of 1, so a ratio of 3 gives 3 / 4 = 0.75. A lone "x"
// is blank once the sign is removed.
test.each([
  ['frequency', '0', undefined, 0.001],
  ['frequency', '100', undefined, 0.999],
  // Half a case out of 100, as on the expert's page.
  ['frequency', '0.5', undefined, 0.005],
  ['frequency', '1 in 200', undefined, 0.005],
  ['frequency', '2,125', undefined, undefined],
  ['frequency', 'often', undefined, undefined],
  ['timesAsLikely', '2×', 0.2, 0.4],
  ['timesAsLikely', '8', 0.2, 0.999],
  ['timesAsLikely', '0', 0.2, 0.001],
  ['timesAsLikely', '2', undefined, undefined],
  ['timesAsLikely', 'x', 0.2, undefined],
  ['odds', '3', 0.5, 0.75],
] as const)('as %s, %j beside a baseline of %s is %s', (phrasing, text, baseline, share) => {
  expect(parseYesNoCell(phrasing, text, baseline)).toBe(share);
});

test('a yes/no answer is shown as it is typed', () => {
  expect(yesNoCellText('timesAsLikely', 0.4, 0.2)).toBe('2');
  // The odds are 0.75 / 0.25 = 3 against 0.5 / 0.5 = 1.
  expect(yesNoCellText('odds', 0.75, 0.5)).toBe('3');
  // Without a baseline there is nothing to compare with, so the frequency is shown whatever the
  // phrasing.
  expect(yesNoCellText('odds', 0.75)).toBe('75 in 100');
  expect(tailNote(90, 84.26)).toBe('1 in 100 above: fitted 84.3, stated 90');
});

/**
 * The last label reads like a number, so a row that starts with it must still be matched as a
 * label.
 */
const states = ['Low', 'Very high', '-5'];

// Shares of 1 are scaled to 100. Rows with labels are matched without regard to case and come back
// in the order of the states, not in the pasted one. The text that answerTsv writes must be
// readable again.
test.each([
  ['0.2, 0.3, 0.5', [20, 30, 50]],
  ['20\t30\t50', [20, 30, 50]],
  ['State\tOut of 100\nvery HIGH\t70\n-5\t10\nLow\t20', [20, 70, 10]],
  [answerTsv(states, [20, 70, 10], { node: 'Damage', case: 'Rain is Yes' }), [20, 70, 10]],
  ['10 20', 'The clipboard holds 2 numbers; this answer needs 3, one per state.'],
  ['Low\t70\nVery high\t30', 'The pasted values have no number for -5.'],
  ['50; 70; 130', 'Each pasted number must be between 0 and 100.'],
  ['hello', 'The clipboard holds no numbers to paste.'],
])('the pasted text %j gives %j', (text, expected) => {
  const { values, error } = parsePastedAnswer(text, states);
  // Where there are no values, the message is compared instead, so one column of expectations
  // serves both outcomes.
  expect(values ?? error).toEqual(expected);
});

test('the picture of an answer keeps labels as text and leaves open states without a bar', () => {
  // The first label would be markup if it were not escaped, and the second state has no count, so
  // the bar colour may occur only once.
  const svg = answerPictureSvg(['<b>', 'B'], [40, undefined]);
  expect(svg).toContain('&lt;b&gt;');
  expect(svg.match(/fill="#2E54C8"/g)).toHaveLength(1);
  expect(svg).toContain('width="128"');
});

test('the grid tells why an answer is left out, and where to go on', () => {
  const { network, node, record } = elicitedFamily(yesNo('slip'), [labelled('floor', 'dry', 'wet')]);
  // The second answer names a state that floor doesn't have, so the grid must give a reason for
  // leaving it out. Its 0.5 beside the baseline's 0.1 makes the ratio 5 that is expected below.
  const full = answered(answered(record, {}, 0.9, 0.1), { floor: 'icy' }, 0.5, 0.5);
  const plan = planAllQuestions(network, node, full);
  const html = renderToStaticMarkup(
    <SSRProvider>
      <AnswerGrid
        network={network}
        node={node}
        record={{ ...full, phrasing: 'timesAsLikely' }}
        kind="binary"
        plan={plan}
        fit={undefined}
        next={{ config: { floor: 'wet' } }}
        selected={undefined}
        onSelect={() => {}}
        onCommit={() => {}}
      />
    </SSRProvider>,
  );
  expect(html).toContain('FLOOR has no state icy. It is left out of the fit.');
  // The hint has to follow the button of the very case that was passed as the next one.
  expect(html).toMatch(/FLOOR is wet<\/button><span[^>]*>ask next/);
  // The baseline itself is always a frequency.
  expect(html).toMatch(/value="10 in 100".*value="5"/s);
});
