/*
 * Enters expert judgements about a node's probabilities and follows them into its table. The first
 * test goes from the questions to a fitted, accepted and calculated table, and the others watch
 * the boxes themselves: where the focus goes after a key, and whether a typed value lands where it
 * was meant to. Answers are stored while typing continues, and questions can appear or vanish
 * under the cursor, so the tests type without clicking again. `openQuestions` brings each of them
 * to the node concerned.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { answered, elicitedFamily, labelled } from '../page/elicitation/testing/elicitedFamily';
import { type Application, startApplication } from './application';
import { calculate, card, dropFile, press, titleShows } from './workbenchPage';

const yesNo = (id: string, probabilities: number[][]) => ({
  id,
  name: id,
  configuration: { type: 'Boolean', states: ['No', 'Yes'], table: { type: 'Manual', probabilities } },
});
/**
 * Delay has two parents with two states each, hence four columns. Its table is even throughout and
 * would give 50%, so the result expected at the end cannot come from it.
 */
const model = {
  networks: [
    {
      id: 'quay',
      name: 'Quay',
      nodes: [
        yesNo('Storm', [[0.8], [0.2]]),
        yesNo('Ice', [[0.5], [0.5]]),
        yesNo('Delay', [
          [0.5, 0.5, 0.5, 0.5],
          [0.5, 0.5, 0.5, 0.5],
        ]),
      ],
      links: [
        { parent: 'Storm', child: 'Delay' },
        { parent: 'Ice', child: 'Delay' },
      ],
    },
  ],
  links: [],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
};

test('an expert answers about three cases, and about one that they leave open; the table fitted from them is accepted and calculated', async () => {
  const application = await startApplication();
  const { page } = application;
  const list = await openQuestions(application, model, 'Delay');
  await press(application, 'Start the questions');
  // The two boxes have to add up to 100, so 20 for Yes also enters 80 for No.
  const answer = async (yes: number) => {
    await page.getByRole('textbox', { name: 'Yes, typed' }).fill(String(yes));
    await page.getByRole('textbox', { name: 'No, typed' }).fill(String(100 - yes));
  };
  // Storing the name changes the page while the next box is being entered.
  await page.getByLabel('Who answers').fill('Dr. Weiß');
  await page.getByRole('textbox', { name: 'No, typed' }).click();
  await page.keyboard.type('90');
  await page.keyboard.press('Enter');
  // After 90 for No, the 10 left over are shown. Enter has moved on to the box for Yes, where the
  // 10 is typed without a click.
  await page.getByText('10 still to place').waitFor();
  await page.keyboard.type('10');
  await page.keyboard.press('Enter');
  await press(application, 'Next: Storm is Yes');
  // Enter leads from box to box and on to the next question.
  for (const key of ['5', '0', 'Enter', '5', '0', 'Enter', 'Enter']) await page.keyboard.press(key);
  await page.getByText('2 of 3 answered').waitFor();
  // Only Yes is given by the call; this is the third question, reached by the last Enter above.
  await answer(20);
  await page.keyboard.press('Enter');
  // Undo takes back the whole answer, not one box of it, and redo brings it back. The counter goes
  // from 3 to 2 and to 3 again.
  await page.keyboard.press('Control+z');
  await page.getByText('2 of 3 answered').waitFor();
  await page.keyboard.press('Control+y');
  await page.getByText('3 of 3 answered').waitFor();
  // The case with both parents at Yes is not among the questions asked by default. Adding it
  // raises the number of questions from 3 to 4.
  await press(application, 'Ask about this case');
  await answer(80);
  await page.keyboard.press('Enter');
  await page.getByText('4 of 4 answered').waitFor();
  // The table is a fit to 10, 50, 20 and 80 and not a copy of them. Used as they are, the answers
  // would give 0.8 × 15 + 0.2 × 65 = 25%, which tells the two apart in the final check.
  await press(application, 'Use as Delay’s table');
  await page.getByText('Delay’s table, written from 4 answers').waitFor();
  await press(application, 'Accept');
  await list.getByText('1 of 3 accepted').waitFor();

  await press(application, 'Network');
  await calculate(application);
  // The four answers agree on 8.8, 22.4, 53.6 and 77.6: 0.8 × (8.8 + 22.4) / 2 + 0.2 × (53.6 + 77.6) / 2
  await card(application, 'Delay').getByText('25.6%').waitFor();
  await expect.poll(() => card(application, 'Delay').getByText('accepted').count()).toBe(1);
});

test('three values revised from left to right are stored as they were typed', async () => {
  const application = await startApplication();
  const { page } = application;
  const states = ['0 - 50', '50 - 100', '100 - 200'];
  const table = { type: 'Manual', probabilities: [[0.2], [0.3], [0.5]] };
  const node = { id: 'Catch', name: 'Catch', configuration: { type: 'ContinuousInterval', states, table } };
  const network = { id: 'sea', name: 'Sea', nodes: [node], links: [] };
  await openQuestions(application, { ...model, networks: [network] }, 'Catch');
  const fields = ['1 in 10 below', 'Typical', '1 in 10 above'].map((name) =>
    page.getByRole('textbox', { name, exact: true }),
  );
  const shown = () => Promise.all(fields.map((field) => field.inputValue()));
  // Starts in the first box and goes on by Tab, replacing the text each time. With fewer values
  // than boxes, the others keep what they had.
  const type = async (...values: number[]) => {
    await fields[0].click();
    for (const value of values) {
      await page.keyboard.press('Control+a');
      await page.keyboard.type(String(value));
      await page.keyboard.press('Tab');
    }
  };
  await type(10, 30, 70);
  await page.getByText('1 of 1 answered').waitFor();
  // 45 lies above the typical value of 30, so the three are out of order for the moment. They must
  // not be stored like that, but the 45 must stay in its box.
  await type(45);
  await page.getByText('Not saved yet').waitFor();
  // With 60 and 110 the order is right again. All three have to be stored as typed, without the
  // earlier 30 and 70 coming back.
  await type(45, 60, 110);
  await expect.poll(shown).toEqual(['45', '60', '110']);
  expect(await page.getByText('Not saved yet').count()).toBe(0);
});

test('answers typed one after the other land in their questions', async () => {
  const application = await startApplication();
  const { page } = application;
  const list = await openQuestions(application, model, 'Delay');
  await page.getByText('Facilitator', { exact: true }).click();
  const fields = page.getByRole('table', { name: 'The questions and the answers' }).getByRole('textbox');
  await fields.first().click();
  // Tab and Enter both lead to the next question. A 2 is shown as 1 in 50, while 12 and 10 are
  // shown out of 100.
  for (const [value, key] of [
    ['2', 'Tab'],
    ['12', 'Enter'],
    ['10', 'Tab'],
  ]) {
    await page.keyboard.type(value);
    await page.keyboard.press(key);
  }
  // Reads all the boxes in one go, in the order of the table, so a value in the wrong question
  // shows up as a wrong place in the list.
  const shown = () => fields.evaluateAll((all) => all.map((each) => (each as HTMLInputElement).value));
  await expect.poll(shown).toEqual(['1 in 50', '12 in 100', '10 in 100']);

  // A case that nobody would ask about goes with its answer. What is typed next must not replace the first one.
  await press(application, 'Ask about this case');
  await fields.last().fill('70');
  await fields.last().press('Enter');
  // Going to another node and back opens the questions afresh, so the added case has to come from
  // the model.
  for (const node of ['Ice', 'Delay']) await list.getByRole('button', { name: node }).first().click();
  await page.getByText('Facilitator', { exact: true }).click();
  // Emptying the only number of the added case removes its row, and with it the box that had the
  // focus.
  await fields.last().fill('');
  await fields.last().press('Enter');
  // With that box gone, the 99 must go nowhere. The three remaining answers are compared to make
  // sure of it.
  await page.keyboard.type('99');
  await expect.poll(shown).toEqual(['1 in 50', '12 in 100', '10 in 100']);
});

test('after the last number of a case that nobody asks about, the next case begins', async () => {
  const application = await startApplication();
  const { page } = application;
  const [wind, tide, flood] = ['wind', 'tide', 'flood'].map((id) => labelled(id, 'Low', 'Medium', 'High'));
  const { network, record } = elicitedFamily(flood, [wind, tide]);
  // Two combinations of the parents get the same answer, so the boxes end with 20, 30, 50 twice
  // over.
  const one = answered(record, { wind: 'Medium', tide: 'High' }, 0.2, 0.3, 0.5);
  const elicitation = answered(one, { wind: 'High', tide: 'Medium' }, 0.2, 0.3, 0.5);
  // Three states make the rows, and two parents with three states each make the 3 × 3 = 9 columns.
  const probabilities = [0, 1, 2].map(() => new Array(9).fill(1 / 3));
  flood.configuration.table = { type: 'Manual', probabilities, elicitation };
  await openQuestions(application, { ...model, networks: [network] }, 'FLOOD');
  await page.getByText('Facilitator', { exact: true }).click();
  const fields = page.getByRole('table', { name: 'The questions and the answers' }).getByRole('textbox');
  const shown = () => fields.evaluateAll((all) => all.map((each) => (each as HTMLInputElement).value));
  await expect.poll(async () => (await shown()).slice(-6)).toEqual(['20', '30', '50', '20', '30', '50']);
  // The sixth box from the end is the first number of the first of the two answered cases.
  await fields.nth((await fields.count()) - 6).click();
  // Runs once for each of the three states, clearing a number and going on. With the last one
  // cleared the case has no answer left, and the Tab must still find the next case.
  for (const _ of probabilities)
    for (const key of ['Control+a', 'Delete', 'Tab']) await page.keyboard.press(key);
  await page.keyboard.type('7');
  // The 7 has replaced the 20 of the second case, while its 30 and 50 are untouched.
  await expect.poll(async () => (await shown()).slice(-4)).toEqual(['', '7', '30', '50']);
});

/** Opens the model and the node's elicitation; answers the list of nodes. */
async function openQuestions(application: Application, content: object, node: string) {
  const path = join(application.documents, 'Expert.cmpx');
  writeFileSync(path, JSON.stringify(content));
  await dropFile(application, path);
  await titleShows(application, 'Expert.cmpx');
  await press(application, 'Elicitation');
  const list = application.page.getByRole('region', { name: 'Nodes to elicit' });
  // Other buttons in the list may contain the same text, so the first match is taken.
  await list.getByRole('button', { name: node }).first().click();
  // Callers use the list to read how many nodes are accepted or to change to another node.
  return list;
}
