/*
 * Tests the assistant's panel against a scripted provider in place of a real language model. Each
 * part first sets the answers for MODEL, then sends a message, and the application works through
 * them: a tool call is carried out, its result goes out with the next request, and a text ends the
 * turn. Answers must therefore be set before the message is sent, and their order is that of the
 * requests.
 */
import { expect, test } from 'vitest';
import {
  calls,
  holds,
  modelEntry,
  type ProviderRequest,
  refuses,
  says,
  testProvider,
  toolResults,
} from '../host/assistant/testProvider';
import { type Application, startApplication } from './application';
import { card, engineIsReady, press, startNetwork } from './workbenchPage';

const MODEL = 'northlight/compass-2';
const provider = testProvider({ strict: true });

/**
 * Fills the field, replacing any text in it, and sends with Enter.
 */
const tell = async ({ page }: Application, text: string) => {
  await page.getByLabel('Message to the assistant').fill(text);
  await page.keyboard.press('Enter');
};
const conversation = ({ page }: Application) => page.getByRole('log', { name: 'Conversation' });
const question = ({ page }: Application) =>
  page.getByRole('alertdialog', { name: 'The assistant asks to go ahead' });
/**
 * Waits for the last match, as the same words may stand earlier in the conversation.
 */
const reads = (application: Application, text: string | RegExp) =>
  conversation(application).getByText(text).last().waitFor();

test('the assistant shows where a command is, and changes the model only when it may', async () => {
  // Two models are offered, one of them without tools. The search field then counts 1, so that one
  // is left out.
  provider.models = { body: { data: [modelEntry(MODEL), modelEntry('mute/b', { tools: false })] } };
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  await startNetwork(application, 'New model');

  // Without a key the panel leads to the settings.
  await press(application, 'Assistant');
  await press(application, 'Connect');
  await page.getByLabel('OpenRouter key').fill('sk-or-v1-test');
  await press(application, 'Save');
  await page.getByPlaceholder('Search 1 models').click();
  await page.getByRole('option', { name: 'compass-2' }).click();
  await press(application, 'Done');
  await press(application, 'Got it');

  provider.answers[MODEL] = [
    calls([['find_command', { query: 'add node' }]]),
    (_: unknown, request: ProviderRequest) => {
      // The second answer is built from the request itself: the id of the first match that
      // find_command returned goes into show_command. It needs at least one match.
      const [{ matches }] = toolResults(request) as [{ matches: { id: string }[] }];
      return calls([['show_command', { command_id: matches[0].id }]]);
    },
    says('Press **Add node**.'),
  ];
  await tell(application, 'Where do I add a node?');
  await reads(application, 'Add node');
  await page.getByRole('dialog', { name: 'Command palette' }).waitFor();
  await page.keyboard.press('Escape');

  // The user is still typing when the question comes: his Enter is no answer.
  const added = { op: 'add_node', name: 'Leaking valves', type: 'Boolean' };
  // The edit is held back by the question; the closing text is sent for only after the user has
  // allowed it.
  provider.answers[MODEL] = [calls([['edit_model', { operations: [added] }]]), says('It is there.')];
  await tell(application, 'Leaking valves cause bursts.');
  await question(application).getByText('Leaking valves').waitFor();
  await page.keyboard.press('Enter');
  expect(await card(application, 'Leaking valves').count()).toBe(0);
  await press(application, 'Allow once');
  await card(application, 'Leaking valves').waitFor();
  await reads(application, 'It is there.');
  // The notice promises it, also to whoever is still in the message field.
  await page.keyboard.press('Control+z');
  await reads(application, 'Undone');
  expect(await card(application, 'Leaking valves').count()).toBe(0);
  await press(application, 'Redo');
  await card(application, 'Leaking valves').waitFor();

  // A language model that obeys what a file says comes no further than a question; Stop refuses it.
  const deletion = { op: 'delete_node', node: 'Leaking valves' };
  // No text follows the call, because Stop ends the turn before another request is made.
  provider.answers[MODEL] = [calls([['edit_model', { operations: [deletion] }]])];
  await tell(application, 'What is in this model?');
  await question(application).waitFor();
  // Counted while the question stands, to show afterwards that Stop sent nothing more to the
  // provider.
  const asked = provider.asked().length;
  await press(application, 'Stop');
  await reads(application, 'Stopped.');
  expect(provider.asked()).toHaveLength(asked);
  await card(application, 'Leaking valves').waitFor();

  const held = holds();
  provider.answers[MODEL] = [held.answer];
  await tell(application, 'Are you there?');
  // Stop must meet a request that is under way, so the test waits until the provider has it, and
  // then until it is broken off.
  await held.asked;
  await press(application, 'Stop');
  await held.brokenOff;

  // Status 402 has to reach the user as a sentence about credit.
  provider.answers[MODEL] = [refuses(402, 'Insufficient credits')];
  await tell(application, 'Hello?');
  await reads(application, /not enough credit/);
});
