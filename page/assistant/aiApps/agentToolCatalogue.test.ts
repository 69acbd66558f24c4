/*
 * Holds the offered catalogue to its size, its names, its wording and the inputs that pick a
 * window.
 */
import { expect, test } from 'vitest';
import { agentToolDefinitions, agentToolFor } from './agentToolCatalogue';

test('AI apps are offered fourteen tools, told of by the names that they have there', () => {
  const tools = agentToolDefinitions();
  expect(tools).toHaveLength(14);
  // Single words such as "calculate" are left out, as they may be plain English in a description.
  const bareNames = tools
    .map(({ name }) => name.replace('vedodive_', ''))
    .filter((name) => name.includes('_'));
  for (const { name, description, inputSchema } of tools) {
    expect(agentToolFor(name)).toBeDefined();
    // An underscore is a word character, so a name behind the prefix does not match and only a
    // bare one fails.
    expect(description).not.toMatch(new RegExp(`\\b(${bareNames.join('|')})\\b`));
    // There are no answers and turns.
    expect(description).not.toMatch(/one answer|one more call to fix them;/);
    const ownsWindow = /_(open|save_model)$/.test(name);
    expect('model_file' in (inputSchema.properties as object)).toBe(!ownsWindow);
  }
});
