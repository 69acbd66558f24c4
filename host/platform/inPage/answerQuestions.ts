import type { FileQuestion, MessageQuestion } from '../dialogTypes';
import type { HostChannels } from '../index';
import { dialogLayer } from './dialogLayer';
import { askForPath } from './fileDialog';
import { showMessage } from './messageBox';

/** Draws the host's dialogs over the page and sends back what the user chose. */
export function answerQuestions(channels: HostChannels) {
  const layer = dialogLayer();
  const answer = (channel: string, ask: (question: never) => Promise<unknown>) =>
    channels.subscribe<{ id: number }>(channel, async (question) => {
      await pageLoaded();
      channels.send('platform:answer', { id: question.id, answer: await ask(question as never) });
    });

  answer('platform:messageBox', (question: MessageQuestion) => showMessage(layer, question));
  answer('platform:fileDialog', (question: FileQuestion) => askForPath(layer, question, channels.invoke));
  channels.subscribe<string>('platform:theme', layer.setTheme);
}

/** A dialog over a page still being built would be covered or lose the focus. */
function pageLoaded() {
  if (document.readyState === 'complete') return undefined;
  return new Promise((settle) => window.addEventListener('load', settle, { once: true }));
}
