import { expect, test } from 'vitest';
import { agentDisplayName, agentKey, applyAiAppsChange } from './agentConsent';
import type { AgentConsentState } from './agentTypes';

test.each([
  [{ name: 'Writer', publisher: 'Example Labs' }, 'signed:Example Labs|writer', 'Writer (Example Labs)'],
  [{ name: 'Writer', publisher: 'WRITER' }, 'signed:WRITER|writer', 'Writer'],
  [{ name: 'Writer', path: 'C:\\Apps\\W.exe' }, 'path:c:\\apps\\w.exe', 'Writer (not signed by a publisher)'],
  [
    { name: 'run', script: 'C:\\Tools\\Run.PY', runtime: 'Python' },
    'script:c:\\tools\\run.py',
    'run (a Python script, not signed by a publisher)',
  ],
  [{ name: 'run', script: '/run' }, 'script:/run', 'run (a script, not signed by a publisher)'],
])('%o is known as %s and shown as %s', (caller, key, shown) => {
  expect(agentKey(caller)).toBe(key);
  expect(agentDisplayName(caller)).toBe(shown);
});

test('an answer closes its own question only, and an unknown program changes nothing', () => {
  const asked = { path: '/a', name: 'a', allowed: null, askedAt: 'then', resultsAskedAt: 'then' };
  const state: AgentConsentState = { enabled: true, agents: [asked, { ...asked, path: '/b' }] };
  const now = new Date('2027-01-02T03:04:05.678Z');

  const decided = applyAiAppsChange(state, { op: 'decide', key: 'path:/a', allowed: true }, now);
  expect(decided.agents[0]).toEqual({
    path: '/a',
    name: 'a',
    allowed: true,
    resultsAskedAt: 'then',
    decidedAt: '2027-01-02T03:04:05Z',
  });
  expect(decided.agents[1]).toBe(state.agents[1]);

  const results = applyAiAppsChange(state, { op: 'results', key: 'path:/a', allowed: false }, now);
  expect(results.agents[0]).toEqual({
    path: '/a',
    name: 'a',
    allowed: null,
    askedAt: 'then',
    results: false,
  });
  expect(applyAiAppsChange(state, { op: 'forget', key: 'path:/a' }).agents).toEqual([state.agents[1]]);
  expect(applyAiAppsChange(state, { op: 'forget', key: 'path:/c' })).toBe(state);
});
