import { FluentProvider } from '@fluentui/react-components';
import { lazy, Suspense, useEffect, useLayoutEffect } from 'react';
import { Autosaver } from '../../files/autosave/Autosaver';
import { useModelStore } from '../../model/store/modelStore';
import type { Command } from '../../widgets/commands/command';
import { useCommandKeys } from '../../widgets/commands/useCommandKeys';
import { AppDialog } from '../dialogs/AppDialog';
import { appThemes } from './appThemes';
import { GlobalStyles } from './GlobalStyles';
import { allLettersLoaded } from './pageFonts';
import { SectionErrorBoundary } from './SectionErrorBoundary';
import { StartScreen } from './StartScreen';
import { applyUiScale } from './uiScale';

const HIDDEN_MS = 100;

/** The start screen is drawn before the rest of the page is fetched and read. */
const LazyWorkbench = lazy(async () => {
  await firstPicture();
  const [{ WorkbenchRoot }] = await Promise.all([import('../Workbench'), allLettersLoaded()]);
  return { default: WorkbenchRoot };
});

/** The whole page. */
export function AppRoot() {
  const theme = useModelStore((state) => state.theme);
  const uiScale = useModelStore((state) => state.uiScale);
  const showWelcome = useModelStore((state) => state.showWelcome);
  useEffect(() => window.desktop?.onUiZoom?.(useModelStore.getState().nudgeUiScale), []);
  // Both before the first frame is painted, which so has the right colours and size.
  useLayoutEffect(() => {
    document.documentElement.style.colorScheme = theme;
    window.desktop?.setNativeTheme?.(theme);
  }, [theme]);
  useLayoutEffect(() => {
    applyUiScale(uiScale);
    window.desktop?.setOverlayScale?.(uiScale);
  }, [uiScale]);
  return (
    <FluentProvider theme={appThemes[theme]} style={{ height: '100%', colorScheme: theme }}>
      <GlobalStyles />
      <SectionErrorBoundary>
        <Suspense fallback={<EarlyKeys />}>
          <LazyWorkbench />
        </Suspense>
        {showWelcome && <StartScreen />}
        {/* Before the workbench is there, so that nobody has begun other work when asked about that of last time. */}
        <Autosaver />
        <AppDialog />
      </SectionErrorBoundary>
    </FluentProvider>
  );
}

/** Who closes the start screen before the workbench is there can ask for the commands already. */
function EarlyKeys() {
  useCommandKeys(NO_COMMANDS);
  return null;
}

const NO_COMMANDS: Command[] = [];

function firstPicture(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    // A hidden window draws nothing.
    setTimeout(resolve, HIDDEN_MS);
  });
}
