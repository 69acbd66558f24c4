/*
 * Lets the user pick calculated cases, a place and an optional note, and hands them to
 * saveParticleSets. The dialog store decides whether OpenSave is mounted; OpenSave holds the
 * chosen cases, the location and the note in its own state. CaseList and LocationField keep none
 * of these: they show what they are given and report changes through their `choose` callbacks.
 * Saving closes the dialog first and goes on without it, as saveParticleSets tells progress and
 * outcome by notices.
 */
import { Button, Checkbox, Field, makeStyles, Radio, RadioGroup, Textarea } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import { getParticleSetLocations } from '../../engine/routes/particleSetRoutes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import { casesWithParticles, openModelName, type SaveSetsOptions, saveParticleSets } from './particleArchive';
import { useSaveParticleSetDialog } from './particleDialogStores';

const useStyles = makeStyles({
  list: {
    display: 'flex',
    flexDirection: 'column',
    maxHeight: '190px',
    overflowY: 'auto',
    margin: 0,
    padding: '2px 0',
    '& > *': { flexShrink: 0 },
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  name: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  code: { fontFamily: 'var(--fontFamilyMonospace)' },
});

/** Keeps the particles of calculated cases, to be loaded in place of another calculation. */
export function SaveParticleSetDialog() {
  const { open, setOpen } = useSaveParticleSetDialog();
  // Closing unmounts OpenSave, which drops its choices and note, so that each opening starts again
  // from firstCases.
  return open && <OpenSave onClose={() => setOpen(false)} />;
}

/**
 * Reads the state at the moment of the call and does not subscribe. It suits event handlers and
 * initial values; what is rendered from the model has to use the hook.
 */
const store = useModelStore.getState;

/**
 * The active case if its particles can be saved, otherwise the first eligible one: with A and B
 * eligible and C active the result is [A]. With none eligible it is empty, and the Save button
 * stays disabled.
 */
function firstCases(): string[] {
  const { model, activeCaseId } = store();
  const eligible = casesWithParticles(model);
  return eligible.includes(activeCaseId) ? [activeCaseId] : eligible.slice(0, 1);
}

function OpenSave({ onClose }: { onClose(): void }) {
  // The list is derived outside the selector, because a selector that built it would return a new
  // array at each call, even for an unchanged model.
  const eligible = casesWithParticles(useModelStore((state) => state.model));
  // Passed without being called, so that React runs it for the first render only.
  const [chosen, setChosen] = useState(firstCases);
  const [location, setLocation] = useState<SaveSetsOptions['location']>('library');
  const [note, setNote] = useState('');
  // Together with the disabled radio in LocationField this keeps the rule that "choose" does not
  // stand with several cases. Ticking a second case moves "choose" to "library"; unticking it
  // again does not move it back.
  const choose = (caseIds: string[]) => {
    setChosen(caseIds);
    // The user is asked for one file only.
    if (caseIds.length > 1 && location === 'choose') setLocation('library');
  };
  const save = () => {
    onClose();
    // A note of blanks only is left out of the options instead of being passed as an empty text.
    const noted = note.trim() ? { note: note.trim() } : {};
    void saveParticleSets(store().model, chosen, { modelName: openModelName(), ...noted, location });
  };
  return (
    <ModalFrame
      title="Save particle set"
      dense
      width={480}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button appearance="primary" disabled={!chosen.length} onClick={save}>
            Save
          </Button>
        </>
      }
    >
      {eligible.length ? (
        <>
          <CaseList eligible={eligible} chosen={chosen} choose={choose} />
          <WhatIsSaved several={chosen.length > 1} />
          <LocationField several={chosen.length > 1} location={location} choose={setLocation} />
          <Field label="Note (optional)">
            <Textarea
              size="small"
              resize="vertical"
              placeholder="A short note stored in the manifest (e.g. why this result was archived)."
              value={note}
              onChange={(_, { value }) => setNote(value)}
            />
          </Field>
        </>
      ) : (
        'No calculated particle set is available. Calculate a case with the TRAVEX engine — with or without observations — then save its particle set. (A saved set archives the computed population with a provenance record; it is not the same as sampling the prior.)'
      )}
    </ModalFrame>
  );
}

interface CaseListProps {
  eligible: string[];
  chosen: string[];
  choose(caseIds: string[]): void;
}

/**
 * Each click passes a whole new list to `choose`. A ticked case is appended, so `chosen` follows
 * the order of the clicks, and the sets are saved in that order.
 */
function CaseList({ eligible, chosen, choose }: CaseListProps) {
  const styles = useStyles();
  const { length: count } = eligible;
  const label = count > 1 ? `Cases (${chosen.length} of ${count})` : 'Case';
  // Of three eligible cases, three chosen give true, one gives "mixed" and none gives false. A
  // click on "All cases" clears the choice only from true; from "mixed" it chooses all.
  const all = chosen.length === count || (chosen.length > 0 && 'mixed');
  return (
    <Field label={label}>
      <fieldset className={styles.list} aria-label={label}>
        {count > 1 && (
          <Checkbox
            checked={all}
            label={`All cases (${count})`}
            onChange={() => choose(all === true ? [] : eligible)}
          />
        )}
        {eligible.map((caseId) => (
          <Checkbox
            key={caseId}
            checked={chosen.includes(caseId)}
            label={
              <span className={styles.name}>
                <CaseSwatch caseId={caseId} /> {caseId}
              </span>
            }
            onChange={(_, { checked }) =>
              choose(checked ? [...chosen, caseId] : chosen.filter((id) => id !== caseId))
            }
          />
        ))}
      </fieldset>
    </Field>
  );
}

function WhatIsSaved({ several }: { several: boolean }) {
  const { code } = useStyles();
  return (
    <MutedText>
      Archives the particle population the last TRAVEX calculation produced for{' '}
      {several ? 'each chosen case' : 'this case'} — its values, node schema and a provenance manifest (who,
      when, model + observations, engine version) — as a self-describing <span className={code}>.qups</span>
      {several && ' per case'}.
    </MutedText>
  );
}

interface LocationFieldProps {
  several: boolean;
  location: SaveSetsOptions['location'];
  choose(location: SaveSetsOptions['location']): void;
}

function LocationField({ several, location, choose }: LocationFieldProps) {
  // False until the engine has answered, so the cloud choice starts out disabled.
  const [hasCloud, setHasCloud] = useState(false);
  // `void` makes the effect return undefined, since React would take a returned promise for a
  // cleanup function. The empty dependency list makes it ask once per opening.
  useEffect(() => void getParticleSetLocations().then(({ cloud }) => setHasCloud(cloud)), []);
  return (
    <Field label="Location">
      <RadioGroup value={location} onChange={(_, { value }) => choose(value as SaveSetsOptions['location'])}>
        <Radio
          value="library"
          label="This computer — particle sets library (found again when you reopen the model)"
        />
        <Radio
          value="choose"
          disabled={several}
          label={
            several
              ? 'Save as… — one file only (use the library to save several cases)'
              : 'Save as… — choose a location (archive / shared drive)'
          }
        />
        <Radio
          value="cloud"
          disabled={!hasCloud}
          label={
            hasCloud
              ? 'Cloud — your server particle-set library (offered automatically on reopen)'
              : 'Cloud (server store) — not available in this deployment'
          }
        />
      </RadioGroup>
    </Field>
  );
}
