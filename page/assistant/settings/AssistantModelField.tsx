import { Combobox, Field, Option } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { AssistantBridge, ModelInfo } from '../../../common/bridge/assistantTypes';
import { readAppSettings, writeAppSettings } from '../../model/storage/appSettings';

const MOST_OPTIONS = 80;

/** Chooses the language model among those that can call tools. */
export function AssistantModelField({ bridge, hasKey }: { bridge: AssistantBridge; hasKey: boolean }) {
  const [chosen, setChosen] = useState(() => readAppSettings().assistantModel);
  const [query, setQuery] = useState(chosen);
  const { models, warning } = useSuitableModels(bridge, hasKey);
  const loading = hasKey ? 'Loading the models…' : '';
  return (
    <Field
      label="Model"
      hint={
        hasKey
          ? 'Only models that can call tools are listed. Free models are often busy or slow.'
          : 'Save a key first.'
      }
      validationState={warning ? 'warning' : 'none'}
      validationMessage={warning || undefined}
    >
      <Combobox
        freeform
        size="small"
        style={{ minWidth: 0 }}
        disabled={!hasKey}
        placeholder={models ? `Search ${models.length} models` : loading}
        value={query}
        selectedOptions={chosen ? [chosen] : []}
        onChange={({ target }) => setQuery(target.value)}
        onOptionSelect={(_, { optionValue = '' }) => {
          // Enter in the field without a marked option chooses none.
          if (!optionValue) return;
          setChosen(optionValue);
          setQuery(optionValue);
          writeAppSettings({ assistantModel: optionValue });
        }}
      >
        {matchingModels(models ?? [], query, chosen).map(({ id, name, free }) => (
          <Option key={id} value={id} text={id}>
            {name || id}
            {free && ' (free)'}
          </Option>
        ))}
      </Combobox>
    </Field>
  );
}

/** All of them while the field shows the chosen one; at most as many as a list can show at once. */
function matchingModels(models: ModelInfo[], query: string, chosen: string): ModelInfo[] {
  const sought = query.trim().toLowerCase();
  const found =
    sought && sought !== chosen.toLowerCase()
      ? models.filter(({ id, name }) => [id, name].some((text) => text?.toLowerCase().includes(sought)))
      : models;
  return found.slice(0, MOST_OPTIONS);
}

/** The models that suit the assistant, once the host has them, and what is wrong with the list. */
function useSuitableModels(bridge: AssistantBridge, hasKey: boolean) {
  const [list, setList] = useState<{ models?: ModelInfo[]; warning?: string }>({});
  useEffect(() => {
    if (!hasKey) return;
    let wanted = true;
    bridge.models({ tools: true }).then(
      ({ models, error }) =>
        wanted && setList({ models: models.filter(({ unsuitable }) => !unsuitable), warning: error }),
      (error: Error) => wanted && setList({ warning: error.message }),
    );
    return () => {
      wanted = false;
    };
  }, [bridge, hasKey]);
  return list;
}
