/*
 * Starts the page: event guards and hooks between modules go in first, then the fonts are awaited,
 * and only then is the application drawn. What stands before the await is therefore in place
 * before any component renders.
 */
import '../../../common/document/everyKey';
import { createRoot } from 'react-dom/client';
import { setEngineRunRecorder } from '../../engine/client/runResources';
import { recordCalcRun } from '../../engine/records/runRecords';
import { installModelFileDrop } from '../../files/modelFileDrop';
import { setPictureNotice } from '../../kit/charts/chartExport';
import { setDbnStarter } from '../../model/modelEdits/startModel';
import { notify } from '../../model/notices/notifications';
import { AppRoot } from './AppRoot';
import { leaveFieldsInTime } from './fieldsLeftInTime';
import { installGlobalGuards } from './globalGuards';
import { supplyPageFonts } from './pageFonts';

// Before anything is awaited: until then the browser would open a dropped file in place of the page.
installGlobalGuards();
installModelFileDrop();
leaveFieldsInTime();
setEngineRunRecorder(recordCalcRun);
setPictureNotice((name) =>
  notify({
    id: 'picture-saved',
    intent: 'success',
    title: 'Picture saved',
    body: `“${name}” is in your downloads.`,
    timeout: 6000,
  }),
);
// The module with the starters is imported when one is asked for, so startup doesn't wait for it.
setDbnStarter(async (starter, replaceEmpty) => {
  const { startDbnStarter } = await import('../../dynamic/dbnStarters');
  await startDbnStarter(starter, replaceEmpty);
});
await supplyPageFonts();
createRoot(document.getElementById('root')!).render(<AppRoot />);
