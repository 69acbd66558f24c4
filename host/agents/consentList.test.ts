/*
 * Checks the consent list against an in-memory slot that answers reads and versioned writes the
 * way the list expects of the engine service. A test can change the slot between the list's read
 * and its write, which drives the retry loop. The rest covers unreadable content and who is
 * refused.
 */
import { expect, test } from 'vitest';
import { createAgentConsent } from './consentList';

/** A slot that other programs may write just before a `put`. */
function testSlot(value?: string) {
  const slot = { version: 3, value, stored: 0, meddle: () => {} };
  // The hook runs before the versions are compared, so a change made there turns the pending write
  // down.
  const call = async (method: string, { value: text, expectedVersion }: { [key: string]: unknown }) => {
    if (method === 'shared.get') return { version: slot.version, value: slot.value };
    slot.meddle();
    if (expectedVersion !== slot.version) return { stored: false };
    Object.assign(slot, { version: slot.version + 1, value: text, stored: slot.stored + 1 });
    return { stored: true };
  };
  return { slot, list: createAgentConsent(call as never) };
}

test('a change keeps what another program wrote meanwhile, and members that the host does not know', async () => {
  const { slot, list } = testSlot('{"agents":[{"path":"/a","allowed":null,"askedAt":"then"}],"more":1}');
  // The first put expects version 3 but finds 9, so the list reads again and applies the decision
  // to the content with /b and more: 2.
  slot.meddle = () => {
    slot.meddle = () => {};
    const { agents } = JSON.parse(slot.value!);
    Object.assign(slot, {
      version: 9,
      value: JSON.stringify({ agents: [...agents, { path: '/b' }], more: 2 }),
    });
  };
  const state = await list.change({ op: 'decide', key: 'path:/a', allowed: true });
  expect(state.enabled).toBe(true);
  expect(JSON.parse(slot.value!)).toEqual({
    agents: [{ path: '/a', allowed: true, decidedAt: expect.stringMatching(/:\d\dZ$/) }, { path: '/b' }],
    more: 2,
  });

  await list.change({ op: 'enable', enabled: false });
  expect(JSON.parse(slot.value!)).toMatchObject({ enabled: false, agents: [{ path: '/a' }, { path: '/b' }] });
  // Forgetting an unknown key leaves the list as it was, so nothing is put: the two stores are the
  // decision and the switch.
  await list.change({ op: 'forget', key: 'path:/none' });
  expect(slot.stored).toBe(2);

  // Now each put finds a version one higher than was read, until the tries run out.
  slot.meddle = () => void slot.version++;
  await expect(list.change({ op: 'forget', key: 'path:/a' })).rejects.toThrow('kept changing');
  await expect(list.change({ op: 'other', key: 'path:/a' } as never)).rejects.toThrow('Unknown change other');
});

// Null and 5 are dropped on loading, the entry without a path only when the state is made.
test.each([
  ['nothing', undefined],
  ['no JSON', '{'],
  ['a list', '[1]'],
  ['entries of other kinds', '{"agents":[null,5,{"name":"x"}]}'],
])('a slot with %s is an empty list', async (_, value) => {
  expect(await testSlot(value).list.read()).toEqual({ enabled: true, agents: [] });
});

test('only allowed programs pass, and none once AI apps are switched off', async () => {
  const agents = '"agents":[{"path":"/a","allowed":true},{"path":"/b","allowed":null}]';
  const { list } = testSlot(`{${agents}}`);
  expect(await list.refusal({ path: '/A' })).toBeUndefined();
  expect(await list.refusal({ path: '/b', name: 'B' })).toContain('Allow B');
  // A script gives the caller another key, so the permission for /a alone does not cover it.
  expect(await list.refusal({ path: '/a', script: '/a/run.js' })).toContain('Allow');
  expect(await testSlot(`{"enabled":false,${agents}}`).list.refusal({ path: '/a' })).toContain('switched');
});
