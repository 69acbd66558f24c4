/*
 * Checks the wording of the two question notes by rendering them to static markup and comparing
 * the plain text that is left once the tags are gone.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { answerForKey } from '../record/answers';
import { answerKey } from '../record/questionCases';
import { planAllQuestions } from '../record/questionPlan';
import { answered, elicitedFamily, yesNo } from '../testing/elicitedFamily';
import { BaselineAnswerLine, CombinedChangesNote } from './QuestionNotes';

/**
 * Each tag becomes a space and runs of white space shrink to one, so text spread over several
 * elements reads as one line. A space can remain at either end, which is why exact comparisons
 * trim it.
 */
const textOf = (element: React.ReactNode) =>
  renderToStaticMarkup(element)
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ');

test('a case with several changes tells what was said about each alone', () => {
  const { network, node, record } = elicitedFamily(yesNo('slip'), [yesNo('wet'), yesNo('worn')]);
  // Only the change to wet has an answer of its own; worn stays open, so both wordings occur in
  // one note.
  const full = answered(record, { wet: 'True' }, 0.75, 0.25);
  const keys = planAllQuestions(network, node, full).map(({ key }) => key);
  // A case outside the plan has index -1, which becomes 0 and then undefined, so no question
  // number is shown for it.
  const note = (configuration: Record<string, string>) =>
    textOf(
      <CombinedChangesNote
        network={network}
        node={node}
        record={full}
        kind="binary"
        configuration={configuration}
        answerOf={(config) => answerForKey(full, answerKey(config, full))}
        questionNumberOf={(config) => keys.indexOf(answerKey(config, full)) + 1 || undefined}
      />,
    );
  const both = note({ wet: 'True', worn: 'True' });
  expect(both).toContain('WET Yes alone (question 2): 25 in 100');
  expect(both).toContain('WORN Yes alone (question 3): not answered yet');
  // Only one factor differs from the reference here, so the note renders nothing.
  expect(note({ wet: 'True', worn: 'False' })).toBe('');
});

test('the baseline is told with the tails that were given', () => {
  const line = (answer: object) =>
    textOf(<BaselineAnswerLine answer={{ id: 'a1', role: 'baseline', config: {}, ...answer }} />).trim();
  expect(line({})).toBe('The baseline is not answered yet.');
  expect(line({ typical: 12345 })).toBe('Baseline (question 1): typically 12,300.');
  expect(line({ typical: 5, low10: 2 })).toBe(
    'Baseline (question 1): typically 5; 1 in 10 below 2, 1 in 10 above —.',
  );
});
