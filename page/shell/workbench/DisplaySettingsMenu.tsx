/*
 * Shows a menu with two radio groups, shell and theme, above entries that open the settings of the
 * application, the model or the active network. The checked items come straight from the store and
 * a choice goes back through store actions, so the menu keeps no state of its own. Groups whose
 * command surface or dialog is not registered are left out.
 */
import {
  Menu,
  MenuDivider,
  MenuItem,
  MenuItemRadio,
  MenuList,
  MenuPopover,
  MenuTrigger,
} from '@fluentui/react-components';
import { SettingsRegular } from '@fluentui/react-icons';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import { DIALOGS, FRAME } from './workbenchPanes';

/** The command surface, the theme, and the way to the settings. */
export function DisplaySettingsMenu() {
  const theme = useModelStore((state) => state.theme);
  const shell = useModelStore((state) => state.shell);
  const usageMode = useModelStore((state) => state.usageMode);
  // Without an active network id the network entry stays visible but is disabled.
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const { setShell, toggleTheme, setSettingsOpen } = useModelStore.getState();
  // Without a command surface, or in 'use' mode, the shell choice is left out and the theme group
  // comes first.
  const hasRibbon = !!FRAME.commandSurface && usageMode !== 'use';
  return (
    <Menu
      surfaceMotion={fadeMotion}
      checkedValues={{ shell: [shell], theme: [theme] }}
      onCheckedValueChange={(_, { name, checkedItems: [chosen] }) => {
        // Both groups share this handler, and name tells them apart. toggleTheme takes no target,
        // so choosing the theme already in force must do nothing: with 'dark' active, picking
        // 'dark' is skipped and 'light' toggles.
        if (name === 'shell') setShell(chosen as typeof shell);
        else if (chosen !== theme) toggleTheme();
      }}
    >
      <MenuTrigger disableButtonEnhancement>
        <IconButton icon={<SettingsRegular />} tip="Settings" />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {hasRibbon && (
            <>
              <MenuItemRadio name="shell" value="ribbon">
                Ribbon shell
              </MenuItemRadio>
              <MenuItemRadio name="shell" value="workbench">
                Workbench shell
              </MenuItemRadio>
              <MenuDivider />
            </>
          )}
          <MenuItemRadio name="theme" value="light">
            Light theme
          </MenuItemRadio>
          <MenuItemRadio name="theme" value="dark">
            Dark theme
          </MenuItemRadio>
          {DIALOGS.settings && (
            <>
              <MenuDivider />
              <MenuItem onClick={() => setSettingsOpen('app')}>Application settings</MenuItem>
              <MenuItem onClick={() => setSettingsOpen('model')}>Model settings</MenuItem>
              <MenuItem
                disabled={!activeNetworkId}
                onClick={() => setSettingsOpen('network', activeNetworkId)}
              >
                Network settings
              </MenuItem>
            </>
          )}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
