/*
 * Lists what the engine reports about itself: build stamps, runtime, heap limit and thread
 * figures. The answer is asked for once, after the first render, and kept in local state; until an
 * object arrives, a short muted text stands in for the list.
 */
import { makeStyles } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { dateTimeText } from '../../../common/text/dateTexts';
import { getEngineVersion, runtimeLabel } from '../../engine/routes/engineVersion';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';

const useStyles = makeStyles({
  rows: {
    display: 'grid',
    gridTemplateColumns: 'max-content 1fr',
    columnGap: '24px',
    rowGap: '4px',
    margin: 0,
    fontVariantNumeric: 'tabular-nums',
    '& dt': { color: 'var(--colorNeutralForeground2)' },
    '& dd': { margin: 0, overflowWrap: 'anywhere' },
  },
});

const GIB = 2 ** 30;

/** What the engine says of itself. */
export function EngineBuildInfo() {
  const styles = useStyles();
  // Undefined means the answer is still pending and null means there is no engine to describe, so
  // the two must stay distinct for the right waiting text to appear.
  const [version, setVersion] = useState<EngineVersionInfo | null>();
  useEffect(() => {
    getEngineVersion().then(setVersion);
  }, []);
  if (!version) return <MutedText>{version === undefined ? 'Checking…' : 'Not connected.'}</MutedText>;
  const { coreBuild, coreParticleBuild, apiBuild, serverBuild, java, threads, processors, memoryMax } =
    version;
  // A stamp that dateTimeText turns into nothing is shown raw. memoryMax is divided from bytes, so
  // 4294967296 reads "4.0 GB". A missing value passes through and becomes NO_FIGURE below.
  const rows = [
    ['Core build', dateTimeText(coreBuild) || coreBuild],
    ['Particle engine build', dateTimeText(coreParticleBuild) || coreParticleBuild],
    ['API build', dateTimeText(apiBuild) || apiBuild],
    ['Server build', dateTimeText(serverBuild) || serverBuild],
    [runtimeLabel(java), java],
    ['Max heap (-Xmx)', memoryMax && `${(memoryMax / GIB).toFixed(1)} GB`],
    ['Calculation threads', threads ?? processors],
    ['Processors', processors],
  ];
  return (
    <dl className={styles.rows}>
      {rows.map(([name, value]) => (
        <div key={name} style={{ display: 'contents' }}>
          <dt>{name}</dt>
          <dd>{value ?? NO_FIGURE}</dd>
        </div>
      ))}
    </dl>
  );
}
