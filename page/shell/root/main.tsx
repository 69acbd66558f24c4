import { createRoot } from 'react-dom/client';
import { setEngineRunRecorder } from '../../engine/client/runResources';
import { recordCalcRun } from '../../engine/records/runRecords';
import { setDbnStarter } from '../../model/modelEdits/startModel';
import { AppRoot } from './AppRoot';
import { supplyPageFonts } from './pageFonts';

setEngineRunRecorder(recordCalcRun);
setDbnStarter(async (starter, replaceEmpty) => {
  const { startDbnStarter } = await import('../../dynamic/dbnStarters');
  await startDbnStarter(starter, replaceEmpty);
});
await supplyPageFonts();
createRoot(document.getElementById('root')!).render(<AppRoot />);
