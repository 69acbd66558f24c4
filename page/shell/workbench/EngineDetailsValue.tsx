/*
 * Formats the engine's version record twice: as a two-column table inside a fold, and as plain
 * text for the clipboard. Both leave out the engine, particle engine and API builds when they are
 * absent, and show a dash for a missing core or server build. The table turns build times into
 * readable dates, while the copied text keeps them as they were delivered.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { CheckmarkRegular, CopyRegular } from '@fluentui/react-icons';
import { Fragment, useState } from 'react';
import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { dateTimeText } from '../../../common/text/dateTexts';
import { runtimeLabel } from '../../engine/routes/engineVersion';

const NOTHING = '—';

/**
 * Either field may carry the abilities; capabilities wins when both are present, and with neither
 * the list is empty.
 */
const abilitiesOf = ({ capabilities, caps }: EngineVersionInfo) => Object.entries(capabilities ?? caps ?? {});

/**
 * A text that dateTimeText makes nothing of is shown as it came, and a missing one becomes the
 * dash.
 */
function buildDateText(time: string | undefined): string {
  return dateTimeText(time) || time || NOTHING;
}

/** Everything that tells the engine's build, as text for a support request. */
export function engineDetailsText(info: EngineVersionInfo): string {
  const { version, coreBuild, coreParticleBuild, apiBuild, serverBuild, java, threads, processors } = info;
  // Optional lines spread an empty array when absent, so no blank line is left. Threads uses ??,
  // which keeps a 0: threads undefined with processors 8 gives 'Threads: 8'.
  return [
    ...(version ? [`Engine build: ${version}`] : []),
    `Core build: ${coreBuild || NOTHING}`,
    ...(coreParticleBuild ? [`Particle engine build: ${coreParticleBuild}`] : []),
    ...(apiBuild ? [`API build: ${apiBuild}`] : []),
    `Server build: ${serverBuild || NOTHING}`,
    `${runtimeLabel(java)}: ${java || NOTHING}`,
    `Threads: ${threads ?? processors ?? NOTHING}`,
    ...abilitiesOf(info).map(([name, has]) => `${name}: ${has ? 'yes' : 'no'}`),
  ].join('\n');
}

const useStyles = makeStyles({
  summary: { cursor: 'pointer', fontSize: '12px', lineHeight: '18px' },
  rows: {
    display: 'grid',
    gridTemplateColumns: 'auto 1fr',
    gap: '2px 16px',
    margin: '6px 0 8px',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '11px',
    lineHeight: '16px',
    fontVariantNumeric: 'tabular-nums',
  },
  label: { color: 'var(--colorNeutralForeground3)' },
  value: { textAlign: 'right', overflowWrap: 'anywhere' },
});

/** What the engine says of its build, folded away until support asks for it. */
export function EngineDetailsValue({ v: info }: { v: EngineVersionInfo }) {
  const styles = useStyles();
  const [copied, setCopied] = useState(false);
  // The labels serve as React keys below, so they need to differ from each other, ability names
  // included.
  const rows: [label: string, value: string][] = [
    ...(info.version ? [['Engine build', info.version] as [string, string]] : []),
    ['Core build', buildDateText(info.coreBuild)],
    ...(info.coreParticleBuild
      ? [['Particle engine build', buildDateText(info.coreParticleBuild)] as [string, string]]
      : []),
    ...(info.apiBuild ? [['API build', buildDateText(info.apiBuild)] as [string, string]] : []),
    ['Server build', buildDateText(info.serverBuild)],
    [runtimeLabel(info.java), info.java || NOTHING],
    ...abilitiesOf(info).map(([name, has]): [string, string] => [name, has ? '✓' : '✕']),
  ];
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(engineDetailsText(info));
      // Reached only after the write succeeded; a refusal goes to the console and leaves the
      // button as it was.
      setCopied(true);
    } catch (error) {
      console.warn('[copy] the clipboard refused the engine details', error);
    }
  };
  return (
    <details>
      <summary className={styles.summary}>Engine details (for support)</summary>
      <div className={styles.rows}>
        {rows.map(([label, value]) => (
          <Fragment key={label}>
            <span className={styles.label}>{label}</span>
            <span className={styles.value}>{value}</span>
          </Fragment>
        ))}
      </div>
      <Button size="small" icon={copied ? <CheckmarkRegular /> : <CopyRegular />} onClick={copy}>
        {copied ? 'Copied' : 'Copy'}
      </Button>
    </details>
  );
}
