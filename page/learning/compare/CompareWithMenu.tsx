/*
 * Renders the "Compare with" button of a learned network, as a menu, a one-click button or a
 * disabled one, depending on what compareChoices answers for the construct. A picked variation
 * goes to compareWithAlternatives, which changes the model; an error it throws ends as a notice in
 * the store. The busy state is local to this button, while the lock on calculating comes from a
 * shared hook.
 */
import {
  Button,
  type ButtonProps,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  Spinner,
} from '@fluentui/react-components';
import { useState } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import { hasAnalysisPage } from '../../model/views/analysisOpeners';
import { useModelLocked } from '../../widgets/useModelLocked';
import { compareWithAlternatives, type Variation } from './compareAlternatives';
import { compareChoices, compareTip } from './compareTips';

interface CompareWithMenuProps {
  networkId: string;
  appearance?: ButtonProps['appearance'];
}

/** Makes versions of a learned network that differ in one respect, and weighs them by the data. */
export function CompareWithMenu({ networkId, appearance = 'subtle' }: CompareWithMenuProps) {
  const construct = useModelStore(({ model }) => constructOfNetwork(model, networkId));
  const calculating = useModelLocked();
  const [busy, setBusy] = useState(false);
  // Stands after the hooks because React needs the same hooks in the same order on each render,
  // also when nothing is drawn.
  if (!construct || !hasAnalysisPage('modelComparison')) return null;
  const compare = async (vary: Variation) => {
    setBusy(true);
    try {
      await compareWithAlternatives(networkId, vary);
    } catch (error) {
      useModelStore.getState().showNotice('Compare with', (error as Error).message);
    }
    // Reached after success and failure alike, since the catch above swallows the error once it is
    // shown.
    setBusy(false);
  };
  const choices = compareChoices(construct);
  // A bare variation such as 'pooling' means a single way to compare, so a click starts it without
  // a menu. An empty list means there is none, and the button stays disabled with the reason in
  // its tooltip.
  const only = Array.isArray(choices) ? undefined : choices;
  const hasNone = Array.isArray(choices) && !choices.length;
  const button = (onClick?: () => void) => (
    <Button
      size="small"
      appearance={appearance}
      icon={busy ? <Spinner size="extra-tiny" /> : undefined}
      disabledFocusable={busy || calculating || hasNone}
      onClick={onClick}
    >
      Compare with
    </Button>
  );
  if (hasNone || !Array.isArray(choices))
    return (
      <AppTooltip content={compareTip(construct)} relationship="description">
        {button(only && (() => compare(only)))}
      </AppTooltip>
    );
  // The button gets no onClick of its own here, because the menu trigger opens the list and the
  // items start the comparison.
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <AppTooltip content={compareTip(construct)} relationship="description">
          {button()}
        </AppTooltip>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {choices.map(({ vary, label }) => (
            <MenuItem key={label} onClick={() => compare(vary)}>
              {label}
            </MenuItem>
          ))}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
