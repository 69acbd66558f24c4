/*
 * Reads the manifest of one saved particle set and shows it as sections of labelled rows. A path
 * in the store opens the dialog, and OpenManifest loads the manifest for it. Many manifest fields
 * may be absent; the parts pass them on unchecked and rely on ManifestRow to drop a row without a
 * value. In the accuracy section a network with diagnostics gets a card, and one without gets a
 * single line with its particle count.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { type ReactNode, useEffect, useState } from 'react';
import { dateTimeText } from '../../../common/text/dateTexts';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { MutedText } from '../../kit/text/MutedText';
import { BusyLine } from './BusyLine';
import { useManifestDialog } from './particleDialogStores';
import type { ManifestNetwork, NetworkAccuracy, ParticleSetManifest } from './particleSetManifest';
import { ACCURACY_WORDS } from './particleSetTexts';
import { loadParticleSetManifest } from './savedParticleSets';

/**
 * The pre-line setting in `value` matters to the code: observations and the refine climb are
 * joined with line breaks, which would otherwise collapse into spaces.
 */
const useStyles = makeStyles({
  body: { display: 'flex', flexDirection: 'column', gap: '14px', maxHeight: '60vh', overflowY: 'auto' },
  section: { display: 'flex', flexDirection: 'column', gap: '4px' },
  title: { fontSize: '11px', fontWeight: 600, letterSpacing: '0.06em', textTransform: 'uppercase' },
  row: { display: 'grid', gridTemplateColumns: '120px minmax(0, 1fr)', gap: '8px' },
  value: { color: 'var(--colorNeutralForeground1)', overflowWrap: 'anywhere', whiteSpace: 'pre-line' },
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    padding: '8px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  name: { fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  climb: { fontFamily: 'var(--fontFamilyMonospace)' },
});

/** What a saved particle set tells of itself. */
export function ParticleSetManifestDialog() {
  const { path, close } = useManifestDialog();
  // The key remounts OpenManifest for another path, so its state starts at undefined again and the
  // previous manifest is never shown beside the new path.
  return path && <OpenManifest key={path} path={path} onClose={close} />;
}

function OpenManifest({ path, onClose }: { path: string; onClose(): void }) {
  // Three states: undefined while reading, null when reading gave no manifest, otherwise the
  // manifest itself. A plain null check would mix up the first two.
  const [manifest, setManifest] = useState<ParticleSetManifest | null>();
  // `void` drops the promise, because React would take anything an effect returns for its cleanup
  // function.
  useEffect(() => void loadParticleSetManifest(path).then(setManifest), [path]);
  return (
    <ModalFrame
      title="Saved particle set"
      dense
      width={560}
      onClose={onClose}
      actions={<Button onClick={onClose}>Close</Button>}
    >
      {manifest === undefined && <BusyLine text="Reading manifest…" />}
      {manifest === null && 'The manifest could not be read (the file may be missing or not a particle set).'}
      {manifest && <Manifest manifest={manifest} path={path} />}
    </ModalFrame>
  );
}

function Manifest({ manifest, path }: { manifest: ParticleSetManifest; path: string }) {
  const styles = useStyles();
  // The empty default for `networks` lets the accuracy section map over it and then show its
  // sentence about missing diagnostics.
  const { createdBy, createdAt, model, how, networks = [], checksum, note } = manifest;
  // Either level may be missing; the empty object makes both builds undefined instead of throwing.
  // The row prefers the particle build and falls back on the other.
  const { coreParticleBuild, coreBuild } = how?.engineBuild ?? {};
  // Accepts the boolean true and the text "true" alike. A missing value becomes the text
  // "undefined" and counts as not joint.
  const isJoint = String(how?.crossNetworkJoint) === 'true';
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by keyboard
    <div className={styles.body} tabIndex={0}>
      <Section title="Who & when">
        <ManifestRow label="Saved by">{createdBy?.user}</ManifestRow>
        <ManifestRow label="Owner">{createdBy?.owner}</ManifestRow>
        <ManifestRow label="Computed">{dateTimeText(createdAt) || createdAt}</ManifestRow>
      </Section>
      <Section title="What">
        <ManifestRow label="Model">{model?.modelName}</ManifestRow>
        <ManifestRow label="Model hash">{model?.modelHash}</ManifestRow>
        <ManifestRow label="Case">{model?.case?.dataSet}</ManifestRow>
        <ManifestRow label="Observations">
          {observationLines(model?.case?.evidence) || <MutedText>none (prior)</MutedText>}
        </ManifestRow>
      </Section>
      <Section title="How">
        <ManifestRow label="Engine">{`${how?.engine ?? 'TRAVEX'}${isJoint ? ' (combined joint)' : ''}`}</ManifestRow>
        <ManifestRow label="Engine build">{coreParticleBuild ?? coreBuild}</ManifestRow>
        <ManifestRow label="App version">{how?.appVersion}</ManifestRow>
        <ManifestRow label="Seed">{how?.seed}</ManifestRow>
      </Section>
      <Section title="Accuracy achieved">
        {networks.map((network, i) => (
          <NetworkAccuracyPart
            key={i}
            network={network}
            name={network.name || network.id || `Network ${i + 1}`}
          />
        ))}
        {!networks.length && 'No per-network diagnostics recorded.'}
      </Section>
      <Section title="Where & integrity">
        <ManifestRow label="File">{path}</ManifestRow>
        <ManifestRow label="Signature">{model?.signature}</ManifestRow>
        <ManifestRow label="Checksum">{checksum?.algorithm}</ManifestRow>
      </Section>
      {note && <Section title="Note">{note}</Section>}
    </div>
  );
}

/** One line for each finding; empty for the prior. */
function observationLines(evidence: Record<string, unknown> = {}) {
  // Wrapping and flattening treats a single value and a list alike: { A: 3, B: ["x", "y"] } gives
  // "A = 3" and "B = x, y" on two lines. Without entries the result is empty, which makes the
  // caller show its text for the prior.
  return Object.entries(evidence)
    .map(([key, value]) => `${key} = ${[value].flat().join(', ')}`)
    .join('\n');
}

/**
 * The visible title is a plain span and not a heading, so the aria-label is what names the section
 * for a screen reader.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <section className={styles.section} aria-label={title}>
      <span className={styles.title}>{title}</span>
      {children}
    </section>
  );
}

/** Left out without a value. */
function ManifestRow({ label, children }: { label: string; children: ReactNode }) {
  // The hook must stay above the early return, as React needs the same hooks in the same order at
  // each render.
  const styles = useStyles();
  // Compared exactly and not by truthiness, so that a number 0 such as a seed of 0 still gets its
  // row.
  if (children === undefined || children === '') return null;
  return (
    <div className={styles.row}>
      {label}
      <span className={styles.value}>{children}</span>
    </div>
  );
}

function NetworkAccuracyPart({ network, name }: { network: ManifestNetwork; name: string }) {
  // This count is used only on the line without diagnostics; the card takes its count from the
  // diagnostics.
  const { diagnostics, particles } = network;
  if (diagnostics) return <NetworkAccuracyCard name={name} {...diagnostics} />;
  return (
    <span>
      {name}: {particles?.toLocaleString('en-GB') ?? '—'} particles
    </span>
  );
}

/**
 * Takes a fraction, not a percentage: 0.0123 becomes "1.23%". Zero is a real value and gives
 * "0.00%"; only undefined gives the dash.
 */
const percent = (share: number | undefined) => (share === undefined ? '—' : `${(100 * share).toFixed(2)}%`);

/**
 * An accuracy code without an entry in ACCURACY_WORDS is shown as it stands. The climb needs at
 * least two attempts, since a single one has nothing to compare.
 */
function NetworkAccuracyCard({
  name,
  particles,
  accuracy = '',
  relCi,
  targetSe,
  attempts = [],
}: NetworkAccuracy & { name: string }) {
  const styles = useStyles();
  // The achieved figure gets its explanation only when there is a target as well. The achieved row
  // itself stays even without a figure and then shows a dash, whereas the target row is handed
  // undefined and drops out.
  const isHalfWidth = relCi !== undefined && targetSe !== undefined;
  return (
    <div className={styles.card}>
      <span className={styles.name}>{name}</span>
      <ManifestRow label="Particles">{particles?.toLocaleString('en-GB')}</ManifestRow>
      <ManifestRow label="Accuracy">{ACCURACY_WORDS[accuracy] ?? accuracy}</ManifestRow>
      <ManifestRow label="Achieved CI">
        {`${percent(relCi)}${isHalfWidth ? ' (p90 rel. half-width)' : ''}`}
      </ManifestRow>
      <ManifestRow label="Target CI">{targetSe === undefined ? undefined : percent(targetSe)}</ManifestRow>
      {attempts.length > 1 && (
        <ManifestRow label="Refine climb">
          <span className={styles.climb}>{attempts.map(climbLine).join('\n')}</span>
        </ManifestRow>
      )}
    </div>
  );
}

/**
 * With 4000 particles, relCi 0.031 and requiredCi 0.02 the line reads "4,000 particles → 3.10%
 * (target 2.00%)". Without requiredCi the part in brackets is left out.
 */
function climbLine({ particles, relCi, requiredCi }: NonNullable<NetworkAccuracy['attempts']>[number]) {
  const target = requiredCi === undefined ? '' : ` (target ${percent(requiredCi)})`;
  return `${particles?.toLocaleString('en-GB') ?? '—'} particles → ${percent(relCi)}${target}`;
}
