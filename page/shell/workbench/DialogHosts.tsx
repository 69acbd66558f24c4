import { useModelStore } from '../../model/store/modelStore';
import { StartScreen } from '../root/StartScreen';
import { FileBackstage } from './FileBackstage';
import { DIALOGS } from './workbenchPanes';

/** What lies over the workbench. */
export function DialogHosts() {
  const showWelcome = useModelStore((state) => state.showWelcome);
  const fileBackstageOpen = useModelStore((state) => state.fileBackstageOpen);
  return (
    <>
      {Object.entries(DIALOGS).map(([name, View]) => View && <View key={name} />)}
      {showWelcome && <StartScreen />}
      {fileBackstageOpen && <FileBackstage />}
    </>
  );
}
