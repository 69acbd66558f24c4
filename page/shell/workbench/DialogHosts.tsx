/*
 * Renders each dialog that DIALOGS holds a component for, and the file backstage on top while its
 * store flag is set.
 */
import { useModelStore } from '../../model/store/modelStore';
import { FileBackstage } from './FileBackstage';
import { DIALOGS } from './workbenchPanes';

/** What lies over the workbench. */
export function DialogHosts() {
  const fileBackstageOpen = useModelStore((state) => state.fileBackstageOpen);
  return (
    <>
      {Object.entries(DIALOGS).map(([name, View]) => View && <View key={name} />)}
      {fileBackstageOpen && <FileBackstage />}
    </>
  );
}
