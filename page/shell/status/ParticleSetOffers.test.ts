/*
 * Checks when `offerToKeep` puts up its note, by looking at the shown notes without drawing
 * anything.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { forgetModelToken, rememberModelToken } from '../../engine/client/modelToken';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { offerToKeep } from './ParticleSetOffers';

/**
 * Puts a model with one particle case in the store and remembers a token for its id, which the
 * offer requires. `changes` come last and so override the defaults.
 */
const open = (id: string, changes: Partial<Model> = {}) => {
  const dataSets = [{ id: 'dry', observations: [], results: [], engine: 'particle' as const }];
  useModelStore.setState({ model: { id, networks: [], dataSets, ...changes } });
  rememberModelToken('', '{}', 'token', id);
};
const isOffered = () => shownNotes().some(({ id }) => id === 'save-particles-prompt');

beforeEach(dismissAllNotes);
afterEach(() => forgetModelToken());

// The limit of 30 seconds is inclusive. Offers are remembered for as long as the module lives,
// beyond a single test, so each test needs model ids of its own.
test('the particles of a long calculation are offered to be kept, once for each model', () => {
  open('a');
  offerToKeep(29_900);
  expect(isOffered()).toBe(false);
  offerToKeep(30_000);
  expect(isOffered()).toBe(true);
  dismissAllNotes();
  offerToKeep(90_000);
  expect(isOffered()).toBe(false);
  open('b');
  offerToKeep(90_000);
  expect(isOffered()).toBe(true);
});

// One check at the end covers all three situations, as a note from any of them would still be
// shown.
test('nothing is offered where they are kept anyway, or where there are none', () => {
  open('kept', { settings: { keepParticleSets: true } });
  offerToKeep(90_000);
  open('exact', { dataSets: [{ id: 'dry', observations: [], results: [], engine: 'dd' }] });
  offerToKeep(90_000);
  open('dropped');
  forgetModelToken();
  offerToKeep(90_000);
  expect(isOffered()).toBe(false);
});
