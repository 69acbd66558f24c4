import { createRoot } from 'react-dom/client';
import { setEngineRunRecorder } from '../../engine/client/runResources';
import { recordCalcRun } from '../../engine/records/runRecords';
import { AppRoot } from './AppRoot';
import { supplyPageFonts } from './pageFonts';

setEngineRunRecorder(recordCalcRun);
await supplyPageFonts();
createRoot(document.getElementById('root')!).render(<AppRoot />);
