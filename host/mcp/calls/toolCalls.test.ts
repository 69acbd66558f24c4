/*
 * Checks that a tool call is sent a second time, to a newly chosen window, when the first had
 * ended before the call arrived. Service, windows and consent are mocks.
 */
import { expect, test, vi } from 'vitest';
import { missingWindowText, noWindowText } from '../../../common/bridge/missingWindow';
import { createToolCalls } from './toolCalls';

const TOOL = { name: 'read', description: '', inputSchema: {} };

test.each([
  ['the window that the user had', {}, noWindowText('read')],
  ['the copy that works for the app', { window: '1' }, missingWindowText('1')],
])('a call goes to another window when %s has just ended', async (_, first, missing) => {
  // The first choice meets a failed request, later ones give window 2. The error must match the
  // missing-window text exactly, or the call is not repeated.
  const choose = vi.fn().mockResolvedValueOnce(first).mockResolvedValue({ window: '2' });
  const call = vi.fn().mockRejectedValueOnce(new Error(missing)).mockResolvedValue({ text: 'Done.' });
  const callTool = createToolCalls({
    manifests: () => [{ owner: { id: 'vedodive' }, tools: [TOOL] }],
    caller: Promise.resolve({}),
    link: { isRunning: async () => true, call },
    windows: { choose, notesOn: async () => [] },
    consent: { require: async () => {} },
  } as unknown as Parameters<typeof createToolCalls>[0]);
  const { signal } = new AbortController();
  // The arguments name no window: with one named, the error would be passed on.
  expect(await callTool({ tool: 'read', arguments: {}, signal, onProgress() {} })).toEqual(['Done.']);
  expect(call.mock.lastCall?.[1]).toMatchObject({ arguments: { window: '2' } });
});
