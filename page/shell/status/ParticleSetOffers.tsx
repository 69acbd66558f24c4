/*
 * Puts up two notes about particle sets: one to load saved sets when a model is opened, one to
 * save the sets of a long calculation. Effects on the model's id, the engine's status and the
 * duration of the last full calculation set them off. Each note is made at most once for a model
 * id, which the sets in `offered` remember outside React. A finished full calculation withdraws
 * the offer to load.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useEffect } from 'react';
import { counted } from '../../../common/text/countTexts';
import { dateText } from '../../../common/text/dateTexts';
import { archiveParticleCases, particleCaseIds } from '../../calculation/particleSets/particleArchive';
import { useManifestDialog } from '../../calculation/particleSets/particleDialogStores';
import type { ParticleSetMatch } from '../../calculation/particleSets/particleSetTypes';
import {
  loadParticleSetManifest,
  loadParticleSets,
  matchingParticleSets,
} from '../../calculation/particleSets/savedParticleSets';
import { hasWarmModel } from '../../engine/client/modelToken';
import { caseNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  actions: { display: 'flex', flexWrap: 'wrap', gap: '8px', marginTop: '8px' },
});

/**
 * Reads the store at the moment of the call, so code after an `await` or in a click handler sees
 * the current model and not that of an earlier render.
 */
const store = useModelStore.getState;
const PICKUP = 'saved-set-pickup';
const KEEP = 'save-particles-prompt';

/** Quicker calculations are soon made again. */
const PARTICLE_PROMPT_MIN_MS = 30_000;

/** The models for which an offer was made, while the page runs. */
const offered = { pickup: new Set<string>(), keep: new Set<string>() };

/** Offers to load particles that were saved, and to save those of a long calculation. Draws nothing. */
export function ParticleSetOffers() {
  const modelId = useModelStore(({ model }) => model.id);
  const lastFullCalcMs = useModelStore((state) => state.lastFullCalcMs);
  // Only the engine knows which sets fit, and a model may be open before it is ready.
  const canAsk = useModelStore(({ engineStatus }) => engineStatus === 'ready' || engineStatus === 'unknown');
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opened model is looked up once
  useEffect(() => {
    if (canAsk) void offerSavedSets();
  }, [modelId, canAsk]);
  useEffect(() => {
    // Null means that there is no full calculation to speak of.
    if (lastFullCalcMs !== null) offerToKeep(lastFullCalcMs);
  }, [lastFullCalcMs]);
  return null;
}

async function offerSavedSets() {
  const { model } = store();
  const { id = '' } = model;
  // The filter below keeps the first match of each case: matches for a, a and b leave the first a
  // and b. The name `newest` therefore rests on the order in which the matches come. Cases that
  // need no calculation are dropped.
  const found = await matchingParticleSets(model);
  // Results that the file brought along may be more precise.
  const newest = found.filter(
    ({ dataSet }, i) =>
      found.findIndex((each) => each.dataSet === dataSet) === i &&
      caseNeedsCalc(model, caseById(model, dataSet)!),
  );
  const details = newest.length ? await detailsOf(newest[0]) : '';
  // The store is read again because both waits give the user time to open another model or to
  // calculate; in either case the offer is out of date.
  const { model: open, lastFullCalcMs } = store();
  if (!newest.length || open.id !== model.id || lastFullCalcMs !== null || offered.pickup.has(id)) return;
  // Marked only now that the note is certain, so an attempt given up above can be made again.
  offered.pickup.add(id);
  const cases = `${counted(newest.length, 'case')} in this model ${newest.length > 1 ? 'have' : 'has'}`;
  notify({
    id: PICKUP,
    intent: 'info',
    title: 'Saved particle set available',
    body: (
      <>
        {cases} a saved particle set{details && ` — ${details}`}. Load the results without recalculating?
        <PickupButtons newest={newest} />
      </>
    ),
  });
}

/** "3 Mar 2026, TRAVEX, 16,000 particles" */
async function detailsOf({ path, modified, ...match }: ParticleSetMatch) {
  // Uses the manifest that came with the match, or else loads it by path. With neither, the text
  // falls back on the date of modification and leaves out engine and count.
  const manifest = match.manifest ?? (path ? await loadParticleSetManifest(path) : null);
  const { diagnostics, particles } = manifest?.networks?.[0] ?? {};
  const count = diagnostics?.particles ?? particles;
  return [
    dateText(manifest?.createdAt ?? modified),
    manifest && (manifest.how?.engine ?? 'TRAVEX'),
    count !== undefined && `${count.toLocaleString('en-GB')} particles`,
  ]
    .filter(Boolean)
    .join(', ');
}

function PickupButtons({ newest }: { newest: ParticleSetMatch[] }) {
  // The list is never empty here, since no note is made without a match. Details opens the first
  // set alone, while Load takes them all.
  const [{ path }] = newest;
  const load = () => {
    dismissNote(PICKUP);
    void loadParticleSets(newest);
  };
  return (
    <div className={useStyles().actions}>
      <Button size="small" appearance="primary" onClick={load}>
        Load
      </Button>
      {path && (
        <Button size="small" onClick={() => useManifestDialog.getState().open(path)}>
          Details
        </Button>
      )}
    </div>
  );
}

/** Once for a model, after a calculation that took long. */
export function offerToKeep(ms: number): void {
  // Comes before the checks, so the offer to load goes even when no offer to keep follows.
  dismissNote(PICKUP);
  const { model } = store();
  const { id = '', settings } = model;
  const { length: count } = particleCaseIds(model);
  // Needs a long enough calculation, at least one particle case, and a model that the engine still
  // holds under this id.
  if (ms < PARTICLE_PROMPT_MIN_MS || !count || !hasWarmModel(undefined, model.id)) return;
  if (settings?.keepParticleSets || offered.keep.has(id)) return;
  // Whatever the user answers, the question is not put again for this model until the page is
  // reloaded.
  offered.keep.add(id);
  // 45,400 ms read as "45s" and 90,000 ms as "1.5 min".
  const time = ms >= 60_000 ? `${(ms / 60_000).toFixed(1)} min` : `${Math.round(ms / 1000)}s`;
  const cases = count === 1 ? 'this case' : `all ${count} calculated cases`;
  notify({
    id: KEEP,
    intent: 'info',
    title: 'Keep particle sets for this model?',
    body: (
      <>
        That calculation took {time}. Save the particle sets for {cases} so you can reload the results
        instantly next time — no recalculation. “Keep for this model” also saves every future run
        automatically (you can turn it off in the engine settings).
        <KeepButtons count={count} />
      </>
    ),
  });
}

function KeepButtons({ count }: { count: number }) {
  const archive = () => {
    dismissNote(KEEP);
    void archiveParticleCases(store().model);
  };
  return (
    <div className={useStyles().actions}>
      <Button
        size="small"
        appearance="primary"
        onClick={() => {
          // The setting is written first, because `archive` reads the model from the store afresh
          // and should find it there.
          store().setModelSettings({ keepParticleSets: true });
          archive();
        }}
      >
        Keep for this model
      </Button>
      <Button size="small" onClick={archive}>
        {count === 1 ? 'Just this run' : `Just this run (${count})`}
      </Button>
      <Button size="small" onClick={() => dismissNote(KEEP)}>
        Not now
      </Button>
    </div>
  );
}
