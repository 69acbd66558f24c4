import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogSurface,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { getEngineVersion } from '../../engine/routes/engineVersion';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useDialogStyles } from '../../kit/blocks/useDialogStyles';
import { useModelStore } from '../../model/store/modelStore';
import { appLogo } from '../root/appLogo';
import { EngineDetailsValue } from './EngineDetailsValue';

const useStyles = makeStyles({
  surface: { maxWidth: '440px' },
  content: { alignItems: 'center', textAlign: 'center' },
  name: { fontSize: '18px', lineHeight: '24px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  engine: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
});

/** What the application and its engine are. */
export function AboutDialog() {
  const isOpen = useModelStore((state) => state.aboutOpen);
  return isOpen && <OpenAboutDialog />;
}

function OpenAboutDialog() {
  const dialog = useDialogStyles();
  const styles = useStyles();
  const engine = useEngineVersion();
  const close = () => useModelStore.getState().setAboutOpen(false);
  return (
    <Dialog open surfaceMotion={fadeMotion} onOpenChange={close}>
      <DialogSurface className={mergeClasses(dialog.surface, styles.surface)} aria-label="About">
        <DialogBody className={dialog.body}>
          <DialogContent className={mergeClasses(dialog.content, styles.content)}>
            <img src={appLogo} alt="" width={48} height={48} />
            <div className={styles.name}>Zorvik modeller</div>A modern UI over the calculation engine.
            {engine && (
              <>
                <div className={styles.engine}>{engineLine(engine)}</div>
                <EngineDetailsValue v={engine} />
              </>
            )}
          </DialogContent>
          <div className={dialog.actions}>
            <Button appearance="primary" onClick={close}>
              OK
            </Button>
          </div>
        </DialogBody>
      </DialogSurface>
    </Dialog>
  );
}

function engineLine({ coreBuild, java = '?', threads, processors }: EngineVersionInfo) {
  const built = coreBuild ? new Date(coreBuild).toLocaleDateString() : '?';
  // The engine names its own runtime; older ones tell only the number of their Java.
  const runtime = /^[\d?]/.test(java) ? `Java ${java}` : java;
  return `Engine core ${built} · ${runtime} · ${threads ?? processors ?? '?'} threads`;
}

function useEngineVersion() {
  const [version, setVersion] = useState<EngineVersionInfo | null>(null);
  useEffect(() => {
    getEngineVersion().then(setVersion, () => setVersion(null));
  }, []);
  return version;
}
