/*
 * Lets the user put together a link between two networks and adds it to the model only on
 * confirmation. Everything chosen so far lives in one draft, which each control replaces as a
 * whole with the help of the linkDraft functions. From the draft every render works out the lists
 * of nodes and a check, and the check both enables the button and fills the line at the bottom.
 * Until the button is pressed the store is only read.
 */
import { Button, Dropdown, Field, makeStyles, Option } from '@fluentui/react-components';
import { LinkRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import { DbnLinkStepPicker } from '../../../calculation/dynamicReport/DbnLinkStepPicker';
import { LinkKindChooser } from '../../../inspector/network/LinkKindChooser';
import { ModalFrame } from '../../../kit/blocks/ModalFrame';
import { NodeStackLabel } from '../../../kit/blocks/NodeStackLabel';
import { MutedText } from '../../../kit/text/MutedText';
import {
  isGeneratedOrLearningNetwork,
  LEARNING_ONE_WAY_NOTE,
} from '../../../model/document/ownedNetworkView';
import { withoutDerivedCases, withoutGeneratedNetworks } from '../../../model/networks/ownedNetworks';
import { useModelStore } from '../../../model/store/modelStore';
import { unlessCalculating } from '../../controls/unlessCalculating';
import {
  addDraftedLink,
  checkLinkDraft,
  newLinkDraft,
  outputNodes,
  receivingNodes,
  sourceNetworks,
  targetNetworks,
  withSource,
  withStatistic,
  withStep,
  withTarget,
  withType,
} from './linkDraft';

/**
 * The minWidth of 0 lets a grid column become narrower than its content. The open list may grow to
 * its longest name, up to 820px or 94% of the window's width.
 */
const useStyles = makeStyles({
  ends: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '10px 14px' },
  // Beside a name of two lines the other field stays at the top.
  end: { minWidth: 0, alignContent: 'start' },
  label: { fontSize: '11px', fontWeight: 600 },
  // The kit makes it as wide as the field, and names would be cut.
  list: { minWidth: 'fit-content', maxWidth: 'min(820px, 94vw)' },
  check: { minHeight: '18px', fontSize: '12px', lineHeight: '18px' },
  valid: { color: 'var(--colorStatusSuccessForeground1)' },
  invalid: { color: 'var(--colorStatusDangerForeground1)' },
});

/** Adds a link between two networks whose ends are chosen by name. */
export function AddNetworkLinkDialog({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  // All lists, the pickers and the check work on this reduced model, whereas addDraftedLink is
  // given nothing but the draft.
  const model = useModelStore((state) => withoutDerivedCases(withoutGeneratedNetworks(state.model)));
  // The function runs on the first render alone, so the draft starts from the network active at
  // that moment and is not reset if another becomes active while the dialog is open.
  const [draft, setDraft] = useState(() => newLinkDraft(model, useModelStore.getState().activeNetworkId));
  const { source, output, target, node, step } = draft;
  // The outputs depend on the source network, the receivers on the target network and the step.
  // That is why changes of these three go through helpers that get the model, while output and
  // node are simply put into a copy of the draft.
  const outputs = outputNodes(model, source);
  const receivers = receivingNodes(model, target, step);
  // Worked out anew on each render, so the button and the message cannot disagree: either both
  // names are shown and the button is enabled, or the reason is shown and it is disabled.
  const check = checkLinkDraft(model, draft);
  return (
    <ModalFrame
      title="Add link between networks"
      withCross
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            appearance="primary"
            icon={<LinkRegular />}
            disabled={!check.ok}
            onClick={unlessCalculating(() => {
              // Both calls sit inside the wrapper, so the dialog does not close by this button
              // without the link having been handed over.
              addDraftedLink(draft);
              onClose();
            })}
          >
            Add link
          </Button>
        </>
      }
    >
      <div className={styles.ends}>
        <EndPicker
          label="From network"
          items={sourceNetworks(model)}
          chosen={source}
          onChoose={(id) => setDraft(withSource(model, draft, id))}
        />
        <EndPicker
          label="Output node"
          items={outputs}
          chosen={output}
          onChoose={(id) => setDraft({ ...draft, output: id })}
        />
        <EndPicker
          label="To network"
          items={targetNetworks(model)}
          chosen={target}
          onChoose={(id) => setDraft(withTarget(model, draft, id))}
        />
        <EndPicker
          label={step === 0 ? 'Node (its first step)' : 'Input node'}
          items={receivers}
          chosen={node}
          onChoose={(id) => setDraft({ ...draft, node: id })}
        />
      </div>
      <DbnLinkStepPicker
        model={model}
        sourceNetwork={source}
        targetNetwork={target}
        step={step}
        onStep={(chosen) => setDraft(withStep(model, draft, chosen))}
      />
      <div>
        <div className={styles.label}>How is the value passed?</div>
        <LinkKindChooser
          model={model}
          sourceNetwork={source}
          sourceNode={output}
          targetNetwork={target}
          step={step}
          type={draft.type}
          summaryStat={draft.statistic}
          percentile={draft.percentile}
          passState={draft.passState}
          onType={(...passed) => setDraft(withType(draft, ...passed))}
          onSummary={(...passed) => setDraft(withStatistic(draft, ...passed))}
        />
      </div>
      {isGeneratedOrLearningNetwork(model, source) && <MutedText>{LEARNING_ONE_WAY_NOTE}</MutedText>}
      <div className={styles.check} role="status">
        {check.ok ? (
          <span className={styles.valid}>
            ✓ {nameIn(outputs, output)} → {nameIn(receivers, node)}
          </span>
        ) : (
          <span className={styles.invalid}>{check.reason}</span>
        )}
      </div>
    </ModalFrame>
  );
}

/**
 * The little that a picker needs to know, which lets networks and nodes share one component.
 */
interface Named {
  id: string;
  name: string;
}

/**
 * Gives the id itself when no item has it or when the item's name is empty: an item "n1" without a
 * name reads "n1".
 */
const nameIn = (items: readonly Named[], chosen: string) =>
  items.find(({ id }) => id === chosen)?.name || chosen;

interface EndPickerProps {
  label: string;
  items: readonly Named[];
  /**
   * An id, not a name; onChoose reports an id likewise.
   */
  chosen: string;
  onChoose(id: string): void;
}

/**
 * The dropdown holds no choice of its own: text and selection both follow from chosen, so a pick
 * shows only once the parent has stored it. A selection without a value is ignored. Each option
 * needs its text spelled out because its content is an element and not a string. Ids serve as keys
 * and must differ within a list.
 */
function EndPicker({ label, items, chosen, onChoose }: EndPickerProps) {
  const styles = useStyles();
  return (
    <Field label={{ children: label, className: styles.label }} className={styles.end}>
      <Dropdown
        size="small"
        style={{ minWidth: 0 }}
        listbox={{ className: styles.list }}
        value={nameIn(items, chosen)}
        selectedOptions={[chosen]}
        onOptionSelect={(_, { optionValue }) => optionValue && onChoose(optionValue)}
      >
        {items.map(({ id, name }) => (
          <Option key={id} value={id} text={name || id}>
            <NodeStackLabel name={name || id} id={id} stack />
          </Option>
        ))}
      </Dropdown>
    </Field>
  );
}
