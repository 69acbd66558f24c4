/*
 * Lays out the application's settings as a stack of sections. The values come from two sources:
 * preferences in AppSettings, which the panel holds in its state and hands down with a change
 * function, and fields of the model store, such as theme, scale and mode, which the sections read
 * and set directly. Either way a choice is applied as it is made, so there is no button to save.
 */
import { Dropdown, Field, Option, Switch } from '@fluentui/react-components';
import { useState } from 'react';
import { AiAppsSettingsSection } from '../../assistant/settings/AiAppsSettingsSection';
import { AssistantSettingsSection } from '../../assistant/settings/AssistantSettingsSection';
import { keyNames } from '../../kit/text/keyNames';
import {
  type AppSettings,
  readAppSettings,
  UI_SCALE_STEPS,
  writeAppSettings,
} from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { usageModeOf } from '../../model/store/storeModelHelpers';
import { hasView } from '../../model/views/workspaceViews';
import { EngineBuildInfo } from './EngineBuildInfo';
import { EngineSettingsSection } from './EngineSettingsSection';
import {
  SettingsChoice,
  SettingsColumns,
  SettingsGroup,
  SettingsNote,
  SettingsSection,
  SettingsSwitches,
} from './SettingsParts';

/** The settings of this machine. Most take effect at once. */
export function ApplicationSettingsPanel() {
  // The function itself is passed, not its result, so the stored settings are read only for the
  // first render. What is written elsewhere while the panel is open doesn't show up here.
  const [settings, setSettings] = useState(readAppSettings);
  const change = (changed: Partial<AppSettings>) => {
    // Merged into the previous state, so two quick changes both survive. A call with only
    // autosaveFile leaves promptOnExit and the rest as they were, and the write below gets just
    // the changed keys too.
    setSettings((before) => ({ ...before, ...changed }));
    writeAppSettings(changed);
  };
  return (
    <>
      <AppearanceSection />
      <StartSection settings={settings} change={change} />
      <SettingsSection title="Assistant">
        <AssistantSettingsSection />
      </SettingsSection>
      {window.desktop?.aiApps && (
        <SettingsSection title="AI apps">
          <AiAppsSettingsSection />
        </SettingsSection>
      )}
      <EngineSettingsSection settings={settings} change={change} />
      <SettingsSection title="Engine build">
        <EngineBuildInfo />
        <SettingsNote>These preferences are saved on this machine, not in the model file.</SettingsNote>
      </SettingsSection>
    </>
  );
}

/**
 * An editor shows the settings it is given and reports only the keys that change; keeping and
 * storing them is left to the panel.
 */
export interface SettingsEditorProps {
  settings: AppSettings;
  change(changed: Partial<AppSettings>): void;
}

/**
 * Rounding hides floating-point remainders: 1.1 * 100 is 110.00000000000001, shown as “110%”. A
 * scale of exactly 1 gives “100% (default)”.
 */
const scaleText = (scale: number) => `${Math.round(scale * 100)}%${scale === 1 ? ' (default)' : ''}`;

function AppearanceSection() {
  const shell = useModelStore((state) => state.shell);
  const theme = useModelStore((state) => state.theme);
  const scale = useModelStore((state) => state.uiScale);
  const { setShell, toggleTheme, setUiScale } = useModelStore.getState();
  // The store can only toggle the theme, so choosing the one already shown must do nothing, or
  // “Light” would turn a light page dark. In the dropdown the values are strings: a step goes in
  // through String and comes back through Number, and an option is marked when its string equals
  // that of the current scale. A scale that isn't among the steps still shows as text, with no
  // option marked.
  return (
    <SettingsSection title="Appearance">
      <SettingsColumns>
        <SettingsChoice
          label="Command surface"
          hint={keyNames('The ribbon, or the workbench toolbar with the Ctrl-K palette.')}
          value={shell}
          options={[
            ['ribbon', 'Ribbon'],
            ['workbench', 'Workbench'],
          ]}
          onChange={setShell}
        />
        <SettingsChoice
          label="Theme"
          value={theme}
          options={[
            ['light', 'Light'],
            ['dark', 'Dark'],
          ]}
          onChange={(chosen) => chosen !== theme && toggleTheme()}
        />
      </SettingsColumns>
      <Field
        label="Interface scale"
        hint={keyNames(
          "Zooms the whole interface — menus, panels and text — for readability. Independent of the diagram's own zoom. Also Ctrl\u00a0+, Ctrl\u00a0−, and Ctrl\u00a00 to reset.",
        )}
      >
        <Dropdown
          size="small"
          style={{ width: 160, minWidth: 0 }}
          value={scaleText(scale)}
          selectedOptions={[String(scale)]}
          onOptionSelect={(_, { optionValue }) => setUiScale(Number(optionValue))}
        >
          {UI_SCALE_STEPS.map((step) => (
            <Option key={step} value={String(step)}>
              {scaleText(step)}
            </Option>
          ))}
        </Dropdown>
      </Field>
      {shell === 'ribbon' && <CanvasControls />}
    </SettingsSection>
  );
}

/**
 * Appears only while the ribbon is the command surface. Both switches show and set the store's
 * values directly, without the panel's change function.
 */
function CanvasControls() {
  const showCanvasToolbars = useModelStore((state) => state.showCanvasToolbars);
  const showHoverActions = useModelStore((state) => state.showHoverActions);
  const { setShowCanvasToolbars, setShowHoverActions } = useModelStore.getState();
  return (
    <SettingsGroup
      label="On-canvas controls"
      hint="In ribbon mode the ribbon already carries these, so you can hide them for a cleaner canvas."
    >
      <SettingsSwitches>
        <Switch
          size="small"
          label="Show canvas toolbars & zoom controls"
          checked={showCanvasToolbars}
          onChange={(_, { checked }) => setShowCanvasToolbars(checked)}
        />
        <Switch
          size="small"
          label="Show node & network hover actions"
          checked={showHoverActions}
          onChange={(_, { checked }) => setShowHoverActions(checked)}
        />
      </SettingsSwitches>
    </SettingsGroup>
  );
}

/**
 * Each key must name an on/off setting in AppSettings, as its value goes straight into a switch.
 * The const assertion keeps the keys as literal types, so a misspelt one fails to compile.
 */
const START_SWITCHES = [
  ['promptOnExit', 'Warn before leaving with unsaved changes'],
  ['autosaveRecovery', 'Keep a background recovery snapshot (restore unsaved work after a crash)'],
  ['autosaveFile', 'Autosave to the working file (silently re-save while you edit)'],
] as const;

function StartSection({ settings, change }: SettingsEditorProps) {
  // Worked out from the stored mode and the model together, so it follows a change in either.
  const mode = useModelStore(({ usageMode, model }) => usageModeOf(usageMode, model));
  const { setAppMode } = useModelStore.getState();
  // Without this view “Analyse” is not offered. A mode of “analyse” is then displayed as “build”,
  // so that the choice still has one of its options selected; the store itself keeps its mode
  // until the user picks another.
  const analyses = hasView('analyses');
  return (
    <SettingsSection title="New models & startup">
      <SettingsColumns>
        {hasView('model') && (
          <SettingsChoice
            label="A new model opens in"
            value={settings.defaultView}
            options={[
              ['network', 'Network'],
              ['model', 'Model'],
            ]}
            onChange={(defaultView) => change({ defaultView })}
          />
        )}
        <SettingsChoice
          label="Working mode"
          hint={`${analyses ? 'Analyse for data analysis (analyses, data sets, results); ' : ''}Build for authoring networks; Use for running a model (observe nodes & calculate). Also switchable any time by Build / Use in the toolbar or the command search.`}
          value={analyses || mode !== 'analyse' ? mode : 'build'}
          options={[
            ...(analyses ? ([['analyse', 'Analyse']] as const) : []),
            ['build', 'Build'],
            ['use', 'Use'],
          ]}
          onChange={setAppMode}
        />
      </SettingsColumns>
      <SettingsSwitches>
        {START_SWITCHES.map(([key, label]) => (
          <Switch
            size="small"
            key={key}
            label={label}
            checked={settings[key]}
            onChange={(_, { checked }) => change({ [key]: checked })}
          />
        ))}
      </SettingsSwitches>
    </SettingsSection>
  );
}
