/*
 * Draws two rows of tools for a causal network, and nothing for a network of another kind.
 * CausalToolbar works out the active case, its do() settings on the network and the selected
 * nodes, and hands them down, so that its parts agree on them. Changes go through the store or
 * causalActions, and the changed model renders the toolbar again. The number of selected nodes
 * steers the buttons: one node for setting a do(), two for a common cause or a question of
 * identifiability.
 */
import {
  Button,
  Dropdown,
  Menu,
  MenuDivider,
  MenuGroupHeader,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  Option,
  Popover,
  PopoverSurface,
} from '@fluentui/react-components';
import {
  BranchRegular,
  CutRegular,
  DismissRegular,
  EraserRegular,
  QuestionCircleRegular,
} from '@fluentui/react-icons';
import { type ReactElement, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { Intervention, Network, Node } from '../../../common/document/documentTypes';
import { identificationLines } from '../../engine/causal/causalIdentification';
import { interventionText } from '../../inspector/observations/DoControls';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { ownCases } from '../../model/networks/ownedNetworks';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import {
  askInterventionValue,
  clearInterventions,
  convertToStandard,
  hasCommonCause,
  interventionsIn,
  toggleCommonCause,
} from './causalActions';

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    maxWidth: '100%',
    boxSizing: 'border-box',
    padding: '4px 6px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center', gap: '4px 6px' },
  causal: { padding: '0 4px', fontWeight: 600, color: 'var(--colorPaletteMarigoldForeground2)' },
  case: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  cases: { minWidth: '96px', maxWidth: '160px' },
  chip: {
    display: 'inline-flex',
    alignItems: 'center',
    maxWidth: '240px',
    height: '24px',
    boxSizing: 'border-box',
    padding: '0 0 0 6px',
    borderRadius: '4px',
    border: '1px solid var(--colorPaletteMarigoldBorderActive)',
    background: 'var(--colorPaletteMarigoldBackground1)',
    color: 'var(--colorPaletteMarigoldForeground2)',
    fontSize: '11px',
    fontWeight: 600,
    whiteSpace: 'pre',
  },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis' },
  answer: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    maxWidth: '420px',
    padding: '10px 12px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  clear: { minWidth: '24px', width: '24px', height: '24px', padding: 0, color: 'inherit' },
});

/** What a causal network has beyond others: do() settings in the active case, and unmeasured common causes. */
export function CausalToolbar({ networkId }: { networkId: string }) {
  const styles = useStyles();
  // useShallow compares the four fields one by one. Without it the object built here would be new
  // at each call and count as a change.
  const { model, activeCaseId, selectedNodeIds, usageMode } = useModelStore(
    useShallow((state) => ({
      model: state.model,
      activeCaseId: state.activeCaseId,
      selectedNodeIds: state.selectedNodeIds,
      usageMode: state.usageMode,
    })),
  );
  const network = networkById(model, networkId);
  // The hooks stand above this return, so their order holds when the network changes its kind.
  if (network?.kind !== 'causal') return null;
  // If this is false the do() settings can still be read as chips, the case can be switched and
  // identifiability can be asked, but the controls that change the network are gone.
  const editable = isBuildMode(usageMode) && !isGeneratedNetwork(network);
  const activeCase = model.dataSets.find(({ id }) => id === activeCaseId);
  // For display: the active case, else the first data set, else a dash. The actions are given
  // activeCaseId and not this text.
  const caseLabel = activeCaseId || model.dataSets[0]?.id || '—';
  const set = interventionsIn(activeCase, networkId);
  // Notes can be selected too.
  const selected = selectedNodeIds.filter((id) => network.nodes.some((node) => node.id === id));
  // Undefined for no selected node and for several alike. SetControl is then disabled, and the tip
  // of ClearButton speaks of the whole network.
  const node = selected.length === 1 ? network.nodes.find(({ id }) => id === selected[0]) : undefined;
  const place = { network, caseId: activeCaseId, caseLabel, node, set };
  return (
    <div className={styles.box}>
      <div className={styles.row}>
        <AppTooltip
          relationship="description"
          content="A causal network: do() interventions (graph surgery), unmeasured common causes (confounders), and back-door identifiability. Its analyses are on the Analysis tab."
        >
          <span className={styles.causal}>Causal</span>
        </AppTooltip>
        <CaseSwitcher label={caseLabel} />
        {set.map((each) => (
          <InterventionChip key={each.node} {...place} each={each} editable={editable} />
        ))}
        {editable && <SetControl {...place} />}
        {editable && <ClearButton {...place} />}
      </div>
      <div className={styles.row}>
        {editable && <CommonCauseButton network={network} pair={selected} />}
        <IdentifiabilityButton networkId={networkId} pair={selected} />
        {editable && (
          <ToolButton
            label="Convert"
            tip="Convert back to a Bayesian network: drops the confounders and do() interventions; structure, tables and observations are kept."
            onClick={() => convertToStandard(networkId)}
          />
        )}
      </div>
    </div>
  );
}

/**
 * What the chips and the do() controls share. caseId goes to the actions, caseLabel only into
 * texts.
 */
interface CausalPlace {
  network: Network;
  caseId: string;
  caseLabel: string;
  /** The one selected node. */
  node?: Node;
  /** The do() settings of the case on the network. */
  set: Intervention[];
}

interface ToolButtonProps {
  label: string;
  tip: string;
  icon?: ReactElement;
  disabled?: boolean;
  onClick?(): void;
}

/** Its tip also says what a disabled one waits for. */
function ToolButton({ label, tip, icon, disabled, onClick }: ToolButtonProps) {
  // A button with disabledFocusable still takes focus and hover, so its tip can be read while it
  // is disabled. With plain disabled the tip would be out of reach for the keyboard.
  return (
    <AppTooltip content={tip} relationship="description">
      <Button size="small" icon={icon} disabledFocusable={disabled} onClick={onClick}>
        {label}
      </Button>
    </AppTooltip>
  );
}

/**
 * Keeps no choice of its own: a chosen case goes to the store and comes back as a new label. A
 * select event without a value is ignored.
 */
function CaseSwitcher({ label }: { label: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  return (
    <AppTooltip
      relationship="description"
      content="The active case. do() and Clear do() apply to it (per-case, like observations). Switch cases here to clamp a different one."
    >
      <span className={styles.case}>
        <CaseSwatch caseId={label} />
        <Dropdown
          size="small"
          aria-label="Active case"
          className={styles.cases}
          value={label}
          selectedOptions={[label]}
          disabled={model.dataSets.length <= 1}
          onOptionSelect={(_, { optionValue }) =>
            optionValue && useModelStore.getState().setActiveCase(optionValue)
          }
        >
          {ownCases(model).map(({ id }) => (
            <Option key={id} value={id} text={id}>
              <CaseSwatch caseId={id} />
              {id}
            </Option>
          ))}
        </Dropdown>
      </span>
    </AppTooltip>
  );
}

interface InterventionChipProps extends CausalPlace {
  each: Intervention;
  editable: boolean;
}

/**
 * Shows one do() setting, such as do( Rain = yes ). When room is short only the name is cut, so
 * the value and the clear button stay in sight. Clearing uses the network that the setting itself
 * names, and the shown network only if it names none.
 */
function InterventionChip({ each, network, caseId, caseLabel, editable }: InterventionChipProps) {
  const styles = useStyles();
  // A setting whose node is not found in the network, or has no name, is shown by its id.
  const name = network.nodes.find(({ id }) => id === each.node)?.name || each.node;
  return (
    <span className={styles.chip} data-do-chip={each.node}>
      {'do(\u00a0'}
      <AppTooltip content={name} relationship="description">
        <span className={styles.cut}>{name}</span>
      </AppTooltip>
      {`\u00a0= ${each.state ?? each.value} )`}
      {editable && (
        <IconButton
          tip={`Clear do( ${name} ) for ${caseLabel}`}
          className={styles.clear}
          icon={<DismissRegular fontSize={12} />}
          onClick={() =>
            useModelStore.getState().clearIntervention(each.node, caseId, each.network ?? network.id)
          }
        />
      )}
    </span>
  );
}

/**
 * Completes a tip, so the text passed in must have no full stop: "Clear every do() in the network"
 * becomes "Clear every do() in the network for the active case (Case 1)." and goes on with the
 * hint on switching.
 */
function inCase(text: string, caseLabel: string) {
  return `${text} for the active case (${caseLabel}). do() is per-case — switch cases in the toolbar to clamp a different one.`;
}

/**
 * A node with states gets a menu of them. Without states, or with no single node selected, there
 * is a plain button instead, which asks for a value or is disabled.
 */
function SetControl({ network, caseId, caseLabel, node, set }: CausalPlace) {
  const { setIntervention, clearIntervention } = useModelStore.getState();
  // Without a selected node this finds nothing, since a setting names its node. So node is there
  // whenever present is, which the node! below relies on.
  const present = set.find((each) => each.node === node?.id);
  // An empty list of states counts as none, as a menu without rows would leave no way to set a
  // value.
  if (!node?.configuration.states?.length) {
    const what = present
      ? `Clamp the selected node (now ${interventionText(node!, present)}) to a value`
      : 'Clamp the selected node to a value — graph surgery (do), not an observation';
    return (
      <ToolButton
        label="Set do()"
        tip={node ? inCase(what, caseLabel) : 'Select one node to set a do() intervention on it.'}
        icon={<CutRegular />}
        disabled={!node}
        onClick={() => node && askInterventionValue({ node, networkId: network.id, caseId })}
      />
    );
  }
  // From here on there is a node with at least one state.
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <Button size="small" icon={<CutRegular />}>
          Set do()…
        </Button>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuGroupHeader>
            do( {node.name || node.id} ) · {caseLabel}
          </MenuGroupHeader>
          {node.configuration.states.map((state) => {
            // Without a setting, or with one that holds only a value, the left side is undefined
            // and no state is marked.
            const isSet = present?.state === state;
            return (
              <MenuItem
                key={state}
                aria-current={isSet}
                onClick={() => setIntervention(node.id, { state }, caseId, network.id)}
              >
                {interventionText(node, { state })}
                {isSet && '  — set'}
              </MenuItem>
            );
          })}
          {present && (
            <>
              <MenuDivider />
              <MenuItem onClick={() => clearIntervention(node.id, caseId, network.id)}>
                Clear do() for {caseLabel}
              </MenuItem>
            </>
          )}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

function ClearButton({ network, caseId, caseLabel, node, set }: CausalPlace) {
  // Picks only the wording of the tip. The click passes on the id of the selected node, if there
  // is one, and clearInterventions decides by it what goes.
  const isOnNode = set.some((each) => each.node === node?.id);
  const what = isOnNode ? 'Clear the selected node’s do()' : 'Clear every do() in the network';
  return (
    <ToolButton
      label="Clear do()"
      tip={set.length ? inCase(what, caseLabel) : `No do() interventions to clear in ${caseLabel}.`}
      icon={<EraserRegular />}
      disabled={!set.length}
      onClick={() => clearInterventions(network.id, caseId, node?.id)}
    />
  );
}

/**
 * One button for both ways: its label and tip follow from whether the pair is marked already, and
 * a click toggles the mark.
 */
function CommonCauseButton({ network, pair }: { network: Network; pair: string[] }) {
  const [first, second] = pair;
  const isPair = pair.length === 2;
  // Asked for a pair only, since first and second may be undefined with fewer nodes. With three
  // selected both are filled, but isPair is false and the button stays disabled.
  const marked = isPair && hasCommonCause(network, first, second);
  const tip = marked
    ? 'Remove the unmeasured common cause between the two selected nodes.'
    : 'Add an unmeasured common cause (confounder ↔) between the two selected nodes.';
  return (
    <ToolButton
      label={marked ? 'Remove common cause' : 'Add common cause'}
      tip={isPair ? tip : 'Select two nodes to add or remove an unmeasured common cause.'}
      icon={<BranchRegular />}
      disabled={!isPair}
      onClick={() => toggleCommonCause(network, first, second)}
    />
  );
}

/** Tells whether the effects of the two selected nodes on each other are identifiable. */
function IdentifiabilityButton({ networkId, pair }: { networkId: string; pair: string[] }) {
  const styles = useStyles();
  // An answer is kept with the key of the pair it was asked for, and the popover is open only
  // while that key fits the selection. An answer that comes after the selection has changed
  // therefore stays hidden.
  const [answer, setAnswer] = useState<{ pair: string; lines: string[] }>();
  // Held as state and not as a ref, because the popover needs another render once the span is
  // mounted to get it as its target.
  const [place, setPlace] = useState<HTMLElement | null>(null);
  const isPair = pair.length === 2;
  // The order counts: A and B give "A|B", B and A give "B|A". The same two nodes selected the
  // other way round are thus a new question, and the old answer is not shown for them.
  const key = pair.join('|');
  const ask = async () => {
    // Read at the click, so the question is put to the latest model without a subscription to it.
    const { model } = useModelStore.getState();
    // key is the one from the render in which the click took place, even if the selection changes
    // during the wait. Nothing opens before the lines are there.
    setAnswer({ pair: key, lines: await identificationLines(model, networkId, pair) });
  };
  return (
    <span ref={setPlace}>
      <ToolButton
        label="Identifiability"
        tip={
          isPair
            ? 'Check whether the causal effect between the two selected nodes is identifiable by the back-door criterion.'
            : 'Select two nodes to check do-identifiability of the effect between them.'
        }
        icon={<QuestionCircleRegular />}
        disabled={!isPair}
        onClick={() => void ask()}
      />
      <Popover
        open={answer?.pair === key}
        surfaceMotion={fadeMotion}
        positioning={{ target: place, position: 'below' }}
        onOpenChange={(_, { open }) => !open && setAnswer(undefined)}
      >
        <PopoverSurface className={styles.answer} aria-label="Back-door identifiability">
          <b>Back-door identifiability</b>
          {answer?.lines.map((line) => (
            <span key={line}>{line}</span>
          ))}
        </PopoverSurface>
      </Popover>
    </span>
  );
}
