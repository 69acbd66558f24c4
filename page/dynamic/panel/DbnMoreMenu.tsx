/*
 * Draws the "More" menu of a dynamic network and decides which of its actions are on offer.
 * Unrolling goes through a dialog that asks for the options first, then writes the network out as
 * ordinary ones; once such views exist, the menu can also show or retract them. The entries that
 * lead to the analyses depend on what the network contains. The planned step and the views come
 * from the panel, while the changes go straight to the store.
 */
import {
  Menu,
  MenuDivider,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  Spinner,
} from '@fluentui/react-components';
import { MoreHorizontalRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { isDynamicFitNetwork } from '../../engine/figures/dataFitNetworks';
import { dbnHasStaticNodes } from '../../engine/figures/hypothesisNetworks';
import { DBN_UNAVAILABLE } from '../../engine/routes/dbnRoutes';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { CompareDynamicMenu } from '../../learning/compare/CompareDynamicMenu';
import type { PlannedStep } from '../../model/dynamic/stepPlan';
import type { WriteOutOptions } from '../../model/dynamic/writeOutNetworks';
import { stepCount } from '../../model/dynamic/writtenOutResult';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { hasAnalysisPage, openAnalysisOfNetwork } from '../../model/views/analysisOpeners';
import { UnrollDialog } from './UnrollDialog';
import { unrollToStepNetworks } from './unrollToStepNetworks';

interface DbnMoreMenuProps {
  network: Network;
  /**
   * Holds either a step that can be calculated or the problems that prevent it, which are then
   * shown as the tip of the unroll entry.
   */
  plan: PlannedStep;
  /** What was written out from the network. */
  views: Network[];
  /**
   * Passed through to the unroll dialog; the menu itself does not use it.
   */
  exact: boolean;
  /**
   * The engine can't run dynamic networks. It disables unrolling and takes precedence over the
   * plan's problems in the tip.
   */
  tooOld: boolean;
}

/** The rarer actions of a dynamic network. */
export function DbnMoreMenu({ network, plan, views, exact, tooOld }: DbnMoreMenuProps) {
  const [isAsking, setAsking] = useState(false);
  const [isUnrolling, setUnrolling] = useState(false);
  const { id, name } = network;
  // Subscribes to the whole model, so that the analysis entries follow an edit of the nodes.
  const model = useModelStore((state) => state.model);
  const { step, problems } = plan;
  // The 0 is for a network that isn't ready; its unroll entry is disabled, so the dialog is not
  // opened with it.
  const steps = step ? stepCount(step) : 0;
  // Called by the dialog with the chosen options. The conditions are tested again because the
  // network can change, or a calculation start, between opening the dialog and confirming it.
  const unroll = async (options: WriteOutOptions) => {
    if (!step || refusedWhileCalculating()) return;
    // Turns the menu's icon into a spinner and disables the unroll entry, so a second unrolling
    // can't be started from here while the first is being written.
    setUnrolling(true);
    await unrollToStepNetworks(id, step, options);
    setUnrolling(false);
  };
  // The reasons in order of weight: an unsuitable engine first, as no edit of the network would
  // help, then what unrolling does, or what is still missing for it.
  const unrollTip = tooOld
    ? DBN_UNAVAILABLE
    : step
      ? `Write the network out over its ${counted(steps, 'step')} as ordinary networks (a copy of each node per step, the time table's values as observations): one network, or one per so many steps.`
      : `Not ready: ${problems.join(' ')}`;
  // A plain function that returns an element, not a component. Defined as a component in here it
  // would be a new type at each render, and React would mount the items afresh.
  const entry = (label: string, tip: string, onClick: () => void, disabled = false) => (
    <AppTooltip content={tip} relationship="description" positioning="after">
      <MenuItem disabled={disabled} onClick={onClick}>
        {label}
      </MenuItem>
    </AppTooltip>
  );
  // Used in the tips of both view entries: one view reads "1 network", and the tip for retracting
  // then says "it" instead of "them".
  const networks = counted(views.length, 'network');
  // Needs nodes that stay the same over the steps, since the hypotheses are about parameters fixed
  // for the run, and an analysis page for them.
  const canTest = dbnHasStaticNodes(model, id) && hasAnalysisPage('hypothesis');
  const canCheck = isDynamicFitNetwork(model, id);
  // Read without subscribing, because these are actions and not values that the drawing depends
  // on.
  const { setActiveNetwork, retractUnrolled } = useModelStore.getState();
  // The dialog stands beside the menu and not inside its popover: choosing an entry closes the
  // menu, and the dialog has to outlive that. It is mounted afresh for each opening, so it does
  // not keep state from the last time.
  return (
    <>
      <Menu surfaceMotion={fadeMotion}>
        <MenuTrigger disableButtonEnhancement>
          <IconButton
            tip="More: unroll, test hypotheses, data and fit, compare with"
            icon={isUnrolling ? <Spinner size="extra-tiny" /> : <MoreHorizontalRegular />}
          />
        </MenuTrigger>
        <MenuPopover>
          <MenuList>
            {entry(
              views.length ? 'Unroll again…' : 'Unroll…',
              unrollTip,
              () => setAsking(true),
              !step || isUnrolling || tooOld,
            )}
            {views.length > 0 && (
              <>
                {entry(
                  'Show the unrolled view',
                  `The unrolled view of ${name}: ${networks}, made on demand and not saved with the model.`,
                  () => setActiveNetwork(views[0].id),
                )}
                {entry(
                  'Retract the unrolled view',
                  `Remove the unrolled view (${networks} and the observations written out with ${views.length > 1 ? 'them' : 'it'}); ${name} itself is unchanged.`,
                  () => !refusedWhileCalculating() && retractUnrolled(id),
                )}
              </>
            )}
            {(canTest || canCheck) && <MenuDivider />}
            {canTest &&
              entry(
                'Test hypotheses',
                'Ask questions of what this network learns - its parameters fixed for the run: above or below a value, which of two is larger, how sure - in the Analyses section. The engine calculates the network for them.',
                () => openAnalysisOfNetwork('hypothesis', id),
              )}
            {canCheck &&
              entry(
                'Data and fit',
                'Whether the network could have produced its time table: each observed value against its one-step-ahead forecast (from the steps before it) - a Q-Q plot, checks for what the step misses in time, and the values it did not see coming - in the Analyses section. The engine calculates the network for it.',
                () => openAnalysisOfNetwork('dataFit', id),
              )}
            <CompareDynamicMenu network={network} />
          </MenuList>
        </MenuPopover>
      </Menu>
      {isAsking && (
        <UnrollDialog
          name={name}
          steps={steps}
          exact={exact}
          onUnroll={unroll}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}
