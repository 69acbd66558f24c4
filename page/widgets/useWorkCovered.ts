import { useModelStore } from '../model/store/modelStore';
import { useAboutModel } from '../model/views/aboutModelStore';
import { useLibraryBrowser } from '../model/views/libraryBrowserStore';

/** Whether a page such as Home lies over the workbench and its windows: no key may reach them then. */
export function useWorkCovered(): boolean {
  const isAboutOpen = useAboutModel((state) => state.open);
  const isLibraryOpen = useLibraryBrowser((state) => state.open);
  const isStartOrHome = useModelStore((state) => state.showWelcome || state.fileBackstageOpen);
  return isStartOrHome || isAboutOpen || isLibraryOpen;
}
