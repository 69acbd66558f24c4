/*
 * Lays out the controls that start a calculation and routes each to its command. The main part of
 * the split button runs the plain calculation, while its menu offers the narrower, forced and
 * precision-driven runs. Whether a run is possible now is read once from the button state and
 * handed down to the menu, so the button and its items are disabled together. The precision item
 * only opens a dialog through the model store; the other items call a calculate command directly.
 */
import {
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  SplitButton,
} from '@fluentui/react-components';
import { PlayFilled } from '@fluentui/react-icons';
import {
  calculationTargetNetworks,
  networkScopeLabel,
} from '../../calculation/architecture/calculationTargets';
import { caseAllExact, runToPrecisionOffer, useCalcButtonState } from '../../calculation/run/calcButtonState';
import { useCalculate } from '../../calculation/run/calculateCommand';
import { useCalculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { precisionRequestWords } from '../../engine/figures/precisionLadder';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { crossNetworkPassesValues } from '../../model/links/linkStatistics';
import { useModelStore } from '../../model/store/modelStore';
import { AutoCalcToggle } from './AutoCalcToggle';
import { CalculateTip } from './CalculateTip';
import { CaseStatusDot } from './CaseStatusDot';
import { EngineSelector } from './EngineSelector';

const useStyles = makeStyles({
  controls: { display: 'flex', alignItems: 'center', gap: '6px', flexShrink: 0 },
  place: { position: 'relative', display: 'inline-flex' },
  button: {
    '& .fui-Button': { height: '26px', fontSize: '12px', lineHeight: '16px', whiteSpace: 'nowrap' },
    '& .fui-SplitButton__primaryActionButton': {
      minWidth: '26px',
      padding: '0 9px',
      gap: '5px',
      fontWeight: 600,
    },
    '& .fui-SplitButton__menuButton': { minWidth: '24px', padding: '0 4px' },
    '& .fui-SplitButton__primaryActionButton .fui-Button__icon': {
      margin: 0,
      width: '14px',
      fontSize: '14px',
    },
    '& .fui-MenuButton__menuIcon': { fontSize: '12px' },
  },
  label: { '@media (width <= 1320px)': { display: 'none' } },
});

/** Starts calculations: the engine, the button with its menu, and the switch for calculating after each change. */
export function CalculateButton() {
  const styles = useStyles();
  const calculate = useCalculate();
  // The two flags are picked one by one, so a change of another field in the button state, such as
  // the tip's text, doesn't render this component again.
  const disabled = useCalcButtonState((state) => state.disabled);
  const prominent = useCalcButtonState((state) => state.prominent);
  const showEngineToggle = useModelStore((state) => state.showEngineToggle);
  return (
    <div className={styles.controls}>
      {showEngineToggle && <EngineSelector />}
      <span className={styles.place}>
        <Menu positioning="below-end" surfaceMotion={fadeMotion}>
          <MenuTrigger disableButtonEnhancement>
            {(trigger) => (
              <AppTooltip content={<CalculateTip />} relationship="description">
                <SplitButton
                  size="small"
                  appearance={prominent ? 'primary' : 'subtle'}
                  className={styles.button}
                  icon={<PlayFilled />}
                  disabledFocusable={disabled}
                  menuButton={{ ...trigger, 'aria-label': 'More ways to calculate' }}
                  primaryActionButton={{
                    'aria-label': 'Calculate',
                    // Wrapped in a function because calculate takes options, as the forced run in
                    // the menu shows. Passed directly, it would receive the click event in their
                    // place.
                    onClick: () => calculate(),
                  }}
                >
                  <span className={styles.label}>Calculate</span>
                </SplitButton>
              </AppTooltip>
            )}
          </MenuTrigger>
          <MenuPopover>
            <CalculateMenu disabled={disabled} />
          </MenuPopover>
        </Menu>
        <CaseStatusDot top={-2} right={-2} />
      </span>
      <AutoCalcToggle />
    </div>
  );
}

/**
 * Kept apart from the button so that its subscriptions belong to the menu's content, which Fluent
 * mounts while the menu is open. It follows the whole model, so in the button itself it would
 * cause a render at every edit.
 */
function CalculateMenu({ disabled }: { disabled: boolean }) {
  const calculate = useCalculate();
  const calculateScope = useCalculateWithAncestors();
  const model = useModelStore((state) => state.model);
  // Decides two things: whether links between networks pass values, which the ancestors item
  // depends on, and whether the precision item is offered at all.
  const particle = useModelStore((state) => state.particle);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const groupId = useModelStore((state) => state.selectedGroupId);
  // Turns the selected group or active network into a list of target networks and runs those. The
  // same request object goes to the lookup and to the label, so the name given to the run matches
  // the networks that it covers.
  const calculateChosen = () => {
    const request = { groupId, activeNetworkId };
    const targets = calculationTargetNetworks(model, request);
    // A selection that yields no targets ends here without a run, since an empty list would leave
    // nothing to calculate or to name.
    if (targets.length) calculateScope(targets, networkScopeLabel(model, request, targets));
  };
  return (
    <MenuList>
      {crossNetworkPassesValues(model, particle) && (
        <AppTooltip
          content="Calculate only the selected network (or group) and the networks upstream that feed it."
          relationship="description"
          positioning="before"
        >
          <MenuItem disabled={disabled || !activeNetworkId} onClick={calculateChosen}>
            Calculate with ancestors
          </MenuItem>
        </AppTooltip>
      )}
      <AppTooltip
        content="Re-run every network and case, even when nothing has changed."
        relationship="description"
        positioning="before"
      >
        <MenuItem disabled={disabled} onClick={() => calculate({ force: true })}>
          Recalculate (force)
        </MenuItem>
      </AppTooltip>
      {particle && <RunToPrecisionItem disabled={disabled} />}
    </MenuList>
  );
}

/**
 * Offers the precision dialog for the active case. Unlike the other items it doesn't calculate on
 * click: it sets a flag in the store.
 */
function RunToPrecisionItem({ disabled }: { disabled: boolean }) {
  const model = useModelStore((state) => state.model);
  const caseId = useModelStore((state) => state.activeCaseId);
  // Serves as text and as condition: when filled it is the wording put into the tip, and its
  // truthiness alone disables the item.
  const allExact = caseAllExact(model, caseId);
  // Puts into words the rule that would be offered for the whole model, so that the tip can quote
  // it before the dialog is opened.
  const asked = precisionRequestWords(runToPrecisionOffer(model, caseId, false));
  return (
    <AppTooltip
      content={
        allExact
          ? `Nothing to run: every figure in this case is ${allExact}, so there is no sampling error to tighten.`
          : `Run the whole model with more particles until a precision rule is met: the whole model (${asked}) or one figure you name.`
      }
      relationship="description"
      positioning="before"
    >
      <MenuItem
        disabled={disabled || !!allExact}
        onClick={() => useModelStore.getState().setSharpenOpen(true)}
      >
        Run to precision…
      </MenuItem>
    </AppTooltip>
  );
}
