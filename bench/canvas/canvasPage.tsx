/*
 * Renders the network canvas by itself, on a model generated from the page's query. The query's
 * choices are put into the model store before anything is rendered, and CanvasPage takes the theme
 * back from there.
 */
import { FluentProvider } from '@fluentui/react-components';
import { createRoot } from 'react-dom/client';
import { NetworkCanvas } from '../../page/canvas/network/NetworkCanvas';
import { useModelStore } from '../../page/model/store/modelStore';
import { appThemes } from '../../page/shell/root/appThemes';
import { GlobalStyles } from '../../page/shell/root/GlobalStyles';
import { supplyPageFonts } from '../../page/shell/root/pageFonts';
import { gridModel, siteModel } from './canvasModels';

// The canvas alone, on a window of its own: ?nodes=1000 for a large network, ?theme=dark, ?uncalculated.
const options = new URLSearchParams(location.search);
const count = Number(options.get('nodes'));
/**
 * Without nodes in the query, Number(null) is 0 and the small site model is shown; text that is no
 * number ends there too.
 */
const model = count ? gridModel(count) : siteModel(!options.has('uncalculated'));

useModelStore.setState({
  model,
  activeNetworkId: model.networks[0].id,
  activeCaseId: model.dataSets[0].id,
  theme: options.get('theme') === 'dark' ? 'dark' : 'light',
  showWelcome: false,
  showExpressions: options.has('expressions'),
});
// Lets scripts in the page or the console read and change the state.
Object.assign(window, { modelStore: useModelStore });

function CanvasPage() {
  const theme = useModelStore((state) => state.theme);
  return (
    <FluentProvider theme={appThemes[theme]} style={{ height: '100vh' }}>
      <GlobalStyles />
      <NetworkCanvas />
    </FluentProvider>
  );
}

// Awaited before rendering, so that the first cards are not drawn ahead of this step.
await supplyPageFonts();
createRoot(document.getElementById('root')!).render(<CanvasPage />);
