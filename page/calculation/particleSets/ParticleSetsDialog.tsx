/*
 * Lists saved particle sets in two modes: grouped by case for loading into the open model, or one
 * by one for clearing up. useSetList reads the list for the mode and resets the user's choices at
 * each reading, so they do not outlive the list they refer to. OpenSets holds those choices and
 * passes them down to the cards, which report changes back through `choose`. Load hands over one
 * run for each ticked case. Deletion takes two presses and, once it succeeds, reads the list
 * again.
 */
import {
  Button,
  Checkbox,
  Dropdown,
  makeStyles,
  Option,
  Radio,
  RadioGroup,
} from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { entryOf } from '../../../common/document/entryOf';
import { counted } from '../../../common/text/countTexts';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText } from '../../kit/text/MutedText';
import { caseNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { BusyLine } from './BusyLine';
import { ParticleSetManifestDialog } from './ParticleSetManifestDialog';
import { formatByteSize } from './particleArchive';
import { useManifestDialog, useParticleSetsDialog } from './particleDialogStores';
import { particleSetKey, particleSetSummary, particleSetSummaryLine } from './particleSetTexts';
import type { ParticleSetEntry, ParticleSetMatch } from './particleSetTypes';
import {
  deleteSavedParticleSet,
  listAllParticleSets,
  loadParticleSetManifest,
  loadParticleSets,
  matchingParticleSets,
} from './savedParticleSets';

/**
 * Cards must not shrink: in a column of limited height they would be squeezed together instead of
 * making the list scroll.
 */
const useStyles = makeStyles({
  list: { display: 'flex', flexDirection: 'column', gap: '8px', maxHeight: '50vh', overflowY: 'auto' },
  card: {
    display: 'flex',
    flexDirection: 'column',
    flexShrink: 0,
    gap: '6px',
    padding: '6px 10px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px' },
  head: { minHeight: '26px' },
  name: { fontWeight: 600, color: 'var(--colorNeutralForeground1)', overflowWrap: 'anywhere' },
  end: { display: 'inline-flex', gap: '6px', marginLeft: 'auto' },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
});

/** Loads saved particles in place of a calculation, deletes sets that are no longer needed, and describes one. */
export function ParticleSetsDialog() {
  const { open, setOpen } = useParticleSetsDialog();
  // One dialog over another must be drawn inside it, or the lower one stays out of reach afterwards.
  return open ? <OpenSets onClose={() => setOpen(false)} /> : <ParticleSetManifestDialog />;
}

/** "matching": the sets that fit cases of the open model. */
type SetListMode = 'matching' | 'all';

/**
 * OpenSets shows one of the three at a time: `busy` until the list is read, `none` if it is empty,
 * `about` above a list with entries.
 */
const WORDS: Record<SetListMode, { busy: string; none: string; about: string }> = {
  matching: {
    busy: 'Looking for saved particle sets that match this model…',
    none: 'No saved particle sets match this model’s cases. A set is offered here only when its calculation signature matches a case of the current model, so a load always lands in the right scenario. Calculate with the particle engine and Save a particle set, then it will appear.',
    about:
      'Load saved particles into the matching cases — no recalculation. Choose which run to load for each case.',
  },
  all: {
    busy: 'Reading the particle sets library…',
    none: 'No particle sets in the library yet. Calculate with the particle engine and Save a particle set to create one.',
    about:
      'Every saved particle set on this computer. Delete ones you no longer need to reclaim disk — a swarm can be large.',
  },
};

/** What the user has chosen in the list; each new list starts afresh. */
interface Chosen {
  /**
   * The cases left out are stored, not those taken, so each case of a new list starts ticked
   * without this state having to know the list.
   */
  unticked: string[];
  /** By case: 0 is the newest run. */
  runs: Record<string, number>;
  /** The set whose deletion waits for a second press. */
  confirming: string;
}

/**
 * Every case is ticked with its newest run, and no deletion is waiting.
 */
const AS_LISTED: Chosen = { unticked: [], runs: {}, confirming: '' };

function OpenSets({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const [mode, setMode] = useState<SetListMode>('matching');
  const [chosen, setChosen] = useState(AS_LISTED);
  const { entries, reload } = useSetList(mode, () => setChosen(AS_LISTED));
  // Merges into the latest state and not into that of the render, because DeleteSetControl calls
  // this after an await, when its own copy may be out of date.
  const choose = (change: Partial<Chosen>) => setChosen((before) => ({ ...before, ...change }));
  // Grouped from the same entries in both modes, though only the matching mode shows cases and
  // offers Load. While the list is being read there are no entries, hence no cases, and Load stays
  // disabled.
  const cases = runsByCase(entries);
  const ticked = cases.filter(([caseId]) => !chosen.unticked.includes(caseId));
  const load = () => {
    // The dialog closes first and does not wait for the loading, which carries on after this
    // component is gone.
    onClose();
    // A case without a picked run gets index 0. With A and B ticked and runs { A: 2 }, this loads
    // the third run of A and the first of B.
    void loadParticleSets(ticked.map(([caseId, runs]) => runs[entryOf(chosen.runs, caseId) ?? 0].match));
  };
  // One key serves the whole list, so asking to delete another set withdraws the question about
  // the first.
  const deletion = { confirming: chosen.confirming, choose, reload };
  return (
    <ModalFrame
      title="Load / manage particle sets"
      dense
      width={600}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{mode === 'all' ? 'Close' : 'Cancel'}</Button>
          {mode === 'matching' && (
            <Button appearance="primary" disabled={!ticked.length} onClick={load}>
              Load
            </Button>
          )}
        </>
      }
    >
      <RadioGroup
        layout="horizontal"
        aria-label="Sets"
        value={mode}
        onChange={(_, { value }) => setMode(value as SetListMode)}
      >
        <Radio value="matching" label="Matching this model" />
        <Radio value="all" label="All saved sets (manage)" />
      </RadioGroup>
      {!entries && <BusyLine text={WORDS[mode].busy} />}
      {entries && !entries.length && WORDS[mode].none}
      {!!entries?.length && (
        <>
          {WORDS[mode].about}
          <div className={styles.list}>
            {mode === 'all'
              ? entries.map((entry) => (
                  <SavedSet key={particleSetKey(entry.match)} entry={entry} {...deletion} />
                ))
              : cases.map(([caseId, runs]) => (
                  <CaseRuns key={caseId} caseId={caseId} runs={runs} chosen={chosen} {...deletion} />
                ))}
          </div>
          <MutedText>
            {counted(entries.length, 'set')} ·{' '}
            {formatByteSize(entries.reduce((sum, { match }) => sum + (match.size ?? 0), 0))} total
          </MutedText>
        </>
      )}
      <ParticleSetManifestDialog />
    </ModalFrame>
  );
}

/** Cases follow their newest run. */
function runsByCase(entries: ParticleSetEntry[] = []): [caseId: string, runs: ParticleSetEntry[]][] {
  // Nothing is sorted here: a Set keeps the order of insertion and filter that of the entries, so
  // the newest run comes first only if the entries arrive that way. Entries for B, A, B give B
  // with two runs, then A with one.
  const caseIds = new Set(entries.map(({ match }) => match.dataSet));
  return [...caseIds].map((caseId) => [caseId, entries.filter(({ match }) => match.dataSet === caseId)]);
}

/** The sets of the mode, once they are read; `onReload` tells that another list comes. */
function useSetList(mode: SetListMode, onReload: () => void) {
  // Undefined means the list is still being read, an empty array that nothing was found; the
  // dialog shows different words for the two.
  const [entries, setEntries] = useState<ParticleSetEntry[]>();
  // Number of the latest reading. It is a ref because changing it must not cause a render, and a
  // running reload must see the current value.
  const latest = useRef(0);
  // Keeps the callback of the first render, which is enough because that callback uses only a
  // state setter, and React keeps setters stable. As a dependency of `reload`, the caller's new
  // function at each render would start reading again without end.
  const told = useRef(onReload);
  const reload = useCallback(async () => {
    const turn = ++latest.current;
    // The old list goes before the choices are reset, so the busy line stands in its place during
    // the reading.
    setEntries(undefined);
    told.current();
    // A failed reading ends as an empty list, so the busy line cannot stay for good.
    const found = await (mode === 'all' ? listAllParticleSets() : matchingEntries()).catch(() => []);
    // Answers can arrive out of order. If the mode changes during reading 1, `latest` is 2 when
    // its answer comes, and the older list is dropped.
    if (turn === latest.current) setEntries(found);
  }, [mode]);
  // Runs on mount and at each change of mode, since `reload` is a new function only when the mode
  // differs.
  useEffect(() => void reload(), [reload]);
  return { entries, reload };
}

/**
 * Takes the model as it is when the reading starts; a later change to the model does not start
 * another.
 */
async function matchingEntries(): Promise<ParticleSetEntry[]> {
  const matches = await matchingParticleSets(useModelStore.getState().model);
  // Manifests are read side by side, yet Promise.all keeps the order of the matches, on which the
  // order of runs depends. A match that brings its manifest is not read again, and one with
  // neither manifest nor path gets null.
  return Promise.all(
    matches.map(async (match) => ({
      match,
      manifest: match.manifest ?? (match.path ? await loadParticleSetManifest(match.path) : null),
    })),
  );
}

/**
 * Handed down unchanged from OpenSets through the cards and SetButtons to DeleteSetControl.
 * `confirming` is compared with a particleSetKey.
 */
interface DeletionProps {
  confirming: string;
  choose(change: Partial<Chosen>): void;
  reload(): void;
}

interface CaseRunsProps extends DeletionProps {
  caseId: string;
  /** The newest first. */
  runs: ParticleSetEntry[];
  chosen: Chosen;
}

function CaseRuns({ caseId, runs, chosen: { unticked, runs: chosenRuns }, ...deletion }: CaseRunsProps) {
  const styles = useStyles();
  // The merge is one level deep: `unticked` and `runs` are replaced whole, so the handlers below
  // build the complete new list or record from the present one.
  const { choose } = deletion;
  // A case that the open model lacks counts as having no results. The remark is for information
  // and does not untick the case.
  const hasResults = useModelStore(({ model }) => {
    const each = caseById(model, caseId);
    return !!each && !caseNeedsCalc(model, each);
  });
  const at = entryOf(chosenRuns, caseId) ?? 0;
  // There is at least one run, as runsByCase makes a case only from entries that name it. Facts,
  // note, Details and Delete all follow this run, which is why picking another one also clears
  // `confirming`: the question was about the run shown before.
  const run = runs[at];
  const { note } = particleSetSummary(run);
  return (
    <div className={styles.card}>
      <div className={`${styles.line} ${styles.head}`}>
        <Checkbox
          checked={!unticked.includes(caseId)}
          label={<span className={styles.name}>{caseId}</span>}
          onChange={(_, { checked }) =>
            choose({ unticked: checked ? unticked.filter((id) => id !== caseId) : [...unticked, caseId] })
          }
        />
        {hasResults && <MutedText>(already has results)</MutedText>}
        {runs.length > 1 && <MutedText>{runs.length} runs</MutedText>}
        <SetButtons match={run.match} {...deletion} />
      </div>
      {runs.length > 1 && (
        <Dropdown
          size="small"
          aria-label={`Run for ${caseId}`}
          value={particleSetSummaryLine(run)}
          selectedOptions={[String(at)]}
          onOptionSelect={(_, { optionValue }) =>
            choose({ runs: { ...chosenRuns, [caseId]: Number(optionValue) }, confirming: '' })
          }
        >
          {runs.map((each, i) => (
            <Option key={particleSetKey(each.match)} value={String(i)}>
              {particleSetSummaryLine(each)}
            </Option>
          ))}
        </Dropdown>
      )}
      <SetFacts entry={run} withPlace />
      {note && <i>“{note}”</i>}
    </div>
  );
}

function SavedSet({ entry, ...deletion }: DeletionProps & { entry: ParticleSetEntry }) {
  const styles = useStyles();
  const { match } = entry;
  // With a model name the heading reads like "Pump · Case1", or "Pump · (default)" when the case
  // is empty. Without one it falls back on the set's own name, then the case, then "(set)".
  const { model } = particleSetSummary(entry);
  return (
    <div className={styles.card}>
      <div className={`${styles.line} ${styles.head}`}>
        <span className={styles.name}>
          {model ? `${model} · ${match.dataSet || '(default)'}` : match.name || match.dataSet || '(set)'}
        </span>
        <SetButtons match={match} {...deletion} />
      </div>
      <SetFacts entry={entry} />
    </div>
  );
}

/** Where and how a set was made, and how large it is. */
function SetFacts({ entry, withPlace }: { entry: ParticleSetEntry; withPlace?: boolean }) {
  const styles = useStyles();
  const { when, engine, particles, accuracy, where, size } = particleSetSummary(entry);
  // Entries may be empty here; they are filtered out before drawing, so a missing fact leaves no
  // blank gap in the line.
  const facts: ReactNode[] = [`Computed ${when || 'unknown'}`, engine, particles];
  // The check before the label keeps a bare "accuracy: " from appearing when no accuracy is known.
  if (withPlace) facts.push(accuracy && `accuracy: ${accuracy}`, where);
  return (
    <div className={styles.line}>
      {facts.filter(Boolean).map((fact, i) => (
        <span key={i}>{fact}</span>
      ))}
      <b>{size}</b>
    </div>
  );
}

interface SetButtonsProps extends DeletionProps {
  match: ParticleSetMatch;
}

/**
 * Details needs a path to read the manifest from and is left out without one, while deletion is
 * offered either way. The press only sets the path in the store; the manifest dialog drawn inside
 * OpenSets reacts to it.
 */
function SetButtons({ match, ...deletion }: SetButtonsProps) {
  const styles = useStyles();
  const { path } = match;
  return (
    <span className={styles.end}>
      {path && (
        <Button size="small" appearance="subtle" onClick={() => useManifestDialog.getState().open(path)}>
          Details
        </Button>
      )}
      <DeleteSetControl match={match} {...deletion} />
    </span>
  );
}

function DeleteSetControl({
  match,
  confirming,
  choose,
  reload,
}: DeletionProps & { match: ParticleSetMatch }) {
  const styles = useStyles();
  const [isDeleting, setDeleting] = useState(false);
  const key = particleSetKey(match);
  // The first press only stores this key, which swaps the icon for the Delete and Cancel buttons.
  // Comparing keys rather than objects lets the question survive a new render with new props.
  if (confirming !== key)
    return (
      <IconButton
        tip={`Delete (${formatByteSize(match.size)})`}
        name="Delete this particle set"
        icon={<DeleteRegular />}
        onClick={() => choose({ confirming: key })}
      />
    );
  const remove = async () => {
    setDeleting(true);
    // A rejected deletion counts as not done, so both ways of failing end in the same notice and
    // the buttons are enabled again.
    const isGone = await deleteSavedParticleSet(match).catch(() => false);
    setDeleting(false);
    // Done after a failure too, so another try takes two presses again.
    choose({ confirming: '' });
    tellDeleted(match, isGone);
    // Reading again refreshes the list, the count and the total size, but also resets ticks and
    // picked runs. After a failure the list is unchanged, so those choices are kept.
    if (isGone) reload();
  };
  // Cancel takes the focus, so a second Enter from the keyboard withdraws the deletion instead of
  // carrying it out.
  return (
    <>
      <Button size="small" className={styles.danger} disabled={isDeleting} onClick={remove}>
        Delete
      </Button>
      <Button size="small" autoFocus disabled={isDeleting} onClick={() => choose({ confirming: '' })}>
        Cancel
      </Button>
    </>
  );
}

/**
 * Only the success notice sets a timeout. The text of a failure goes by `source`: "cloud" blames
 * the cloud store, and any other value, undefined included, speaks of a file.
 */
function tellDeleted({ size, source }: ParticleSetMatch, isGone: boolean) {
  if (isGone)
    notify({
      id: 'particle-set-deleted',
      intent: 'success',
      timeout: 4000,
      title: 'Particle set deleted',
      body: `Freed ${formatByteSize(size)}.`,
    });
  else
    notify({
      id: 'particle-set-deleted',
      intent: 'error',
      title: 'Could not delete the particle set',
      body:
        source === 'cloud'
          ? 'The cloud store did not confirm the deletion.'
          : 'The file could not be removed.',
    });
}
