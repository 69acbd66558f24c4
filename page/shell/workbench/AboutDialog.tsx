/*
 * Shows the name of the application and, once the engine has answered, its version and details in
 * a modal frame. Whether it is open is kept in the store, while the version is kept only as long
 * as the dialog is mounted.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { dateText } from '../../../common/text/dateTexts';
import { getEngineVersion, runtimeText } from '../../engine/routes/engineVersion';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { useModelStore } from '../../model/store/modelStore';
import { appLogo } from '../root/appLogo';
import { EngineDetailsValue } from './EngineDetailsValue';

const useStyles = makeStyles({
  content: { alignItems: 'center', textAlign: 'center' },
  name: { fontSize: '18px', lineHeight: '24px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  engine: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
});

/** What the application and its engine are. */
export function AboutDialog() {
  // The content is a component of its own so that it is mounted only while open. The engine
  // version is thus requested with each opening, and not before the first.
  const isOpen = useModelStore((state) => state.dialog?.kind === 'about');
  return isOpen && <OpenAboutDialog />;
}

function OpenAboutDialog() {
  const styles = useStyles();
  const engine = useEngineVersion();
  const close = () => useModelStore.getState().setAboutOpen(false);
  return (
    <ModalFrame
      name="About"
      width={440}
      contentClass={styles.content}
      onClose={close}
      actions={
        <Button appearance="primary" onClick={close}>
          OK
        </Button>
      }
    >
      <img src={appLogo} alt="" width={48} height={48} />
      <div className={styles.name}>Zorvik modeller</div>A modern UI over the calculation engine.
      {engine && (
        <>
          <div className={styles.engine}>{engineLine(engine)}</div>
          <EngineDetailsValue v={engine} />
        </>
      )}
    </ModalFrame>
  );
}

function engineLine({ coreBuild, java, threads, processors }: EngineVersionInfo) {
  // An empty date text also becomes '?', which ?? would let through. For the threads below, ?? is
  // used, so a count of 0 would be shown as it is.
  const built = dateText(coreBuild) || '?';
  return `Engine core ${built} · ${runtimeText(java)} · ${threads ?? processors ?? '?'} threads`;
}

function useEngineVersion() {
  const [version, setVersion] = useState<EngineVersionInfo | null>(null);
  useEffect(() => {
    // If the request fails the version stays null, and the dialog appears without its engine part
    // rather than with an error.
    getEngineVersion().then(setVersion, () => setVersion(null));
  }, []);
  return version;
}
