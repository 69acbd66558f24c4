/*
 * Connects the page's `llm:` requests to the modules that hold the key, run a chat turn and list
 * the models. Input from the page is checked or tidied here before it is passed on, and no answer
 * contains the key, only whether one is saved. Registering also starts reading the key in the
 * background.
 */
import type { ChatReply, ChatRequest, KeyResult } from '../common/bridge/assistantTypes';
import { errorSentence } from '../common/files/systemErrors';
import { hasLlmKey, readLlmKey, writeLlmKey } from './assistant/assistantKey';
import { cancel, chat } from './assistant/chatTurn';
import { listModels } from './assistant/modelCatalogue';
import { forgetRefusals } from './assistant/modelNotes';
import type { Platform } from './platform/index';

/** Answers the page's requests to the assistant's language models. The key stays in the host. */
export function registerAssistant(platform: Pick<Platform, 'onRequest' | 'push'>): void {
  platform.onRequest<ChatRequest | undefined>('llm:chat', (request, page): ChatReply | Promise<ChatReply> => {
    if (!Array.isArray(request?.messages)) return { content: '', error: 'The request had no messages.' };
    // Progress goes to the page that asked, while the reply itself is the result of the request.
    return chat(request, (text) => platform.push('llm:progress', text, page));
  });
  platform.onRequest('llm:cancel', cancel);
  platform.onRequest('llm:models', (need) => listModels(need && typeof need === 'object' ? need : {}));
  platform.onRequest('llm:keyStatus', async () => ({ saved: await hasLlmKey() }));
  platform.onRequest('llm:setKey', (key) => setKey(typeof key === 'string' ? key.trim() : ''));

  // A protected key takes seconds to read: the first message then finds it read.
  void readLlmKey();
}

async function setKey(key: string): Promise<KeyResult> {
  try {
    await writeLlmKey(key);
    // Only after the write has succeeded: the noted refusals applied to the former key. Clearing
    // the key leaves them.
    if (key) forgetRefusals();
    return { ok: true, saved: await hasLlmKey() };
  } catch (error) {
    // Asked anew, because a former key may still be there when the new one was not written.
    return { ok: false, saved: await hasLlmKey(), message: errorSentence(error) };
  }
}
