import { FluentProvider } from '@fluentui/react-components';
import { lazy, Suspense, useEffect, useLayoutEffect } from 'react';
import { installModelFileDrop } from '../../files/modelFileDrop';
import { useModelStore } from '../../model/store/modelStore';
import { appThemes } from './appThemes';
import { GlobalStyles } from './GlobalStyles';
import { installGlobalGuards } from './globalGuards';
import { SectionErrorBoundary } from './SectionErrorBoundary';
import { StartScreen } from './StartScreen';
import { applyUiScale } from './uiScale';

const LazyWorkbench = lazy(async () => ({ default: (await import('../Workbench')).WorkbenchRoot }));

/** The whole page. */
export function AppRoot() {
  const theme = useModelStore((state) => state.theme);
  const uiScale = useModelStore((state) => state.uiScale);
  const showWelcome = useModelStore((state) => state.showWelcome);
  useEffect(installGlobalGuards, []);
  useEffect(installModelFileDrop, []);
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
        <Suspense fallback={showWelcome && <StartScreen />}>
          <LazyWorkbench />
        </Suspense>
      </SectionErrorBoundary>
    </FluentProvider>
  );
}
