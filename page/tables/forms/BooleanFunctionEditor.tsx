/*
 * Draws the form for a node whose table is a Boolean gate, and writes changes to the model store.
 * The spec is read from the model on each render and not kept as local state, so the form follows
 * changes made elsewhere. An edit builds a whole new spec, which goes through commit to
 * setBooleanNpt and comes back with the next render. LeastTrueField and Strengths take part in
 * this only through the spec they are given and onChange; they appear just for the gates that need
 * them. The generated expression at the end is built from the same spec.
 */
import { Checkbox, Input, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ParentEntry } from '../../../common/document/parentCombinations';
import type { BooleanFunctionSpec } from '../../../common/document/tableTypes';
import { Banner } from '../../kit/blocks/Banner';
import { networkById } from '../../model/document/modelLookUps';
import { namedWithStep } from '../../model/dynamic/lagRules';
import { useModelStore } from '../../model/store/modelStore';
import {
  booleanFunctionExpression,
  booleanParents,
  functionOfParents,
  gateInputName,
  lostInputs,
} from '../../model/tables/booleanFunctions';
import { PROBLEM_TEXTS } from '../../rules/problems/problemTexts';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { GeneratedExpression } from '../expression/GeneratedExpression';
import { BOOLEAN_FUNCTIONS } from '../tableVocabularies';
import { booleanFunctionOf, isNoisy, withFunction, withLeastTrue, withParent } from './booleanFunctionEdits';
import { Chooser } from './Chooser';
import { ProbabilityOrConstantField } from './ProbabilityOrConstantField';
import { useFormStyles } from './useFormStyles';

/** Defines a Boolean node as a gate over some of its Boolean parents. */
export function BooleanFunctionEditor({ node }: { node: Node }) {
  const styles = useFormStyles();
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // The hooks stand above this return because React needs them called in the same order on each
  // render. A hook added below it would be skipped whenever the network isn't found.
  if (!network) return null;
  const spec = booleanFunctionOf(network, node);
  // Duplicates go before the names are made, since the ids serve as React keys and as the list of
  // ids given to withParent.
  const parents = namedWithStep(network, node.id, distinct(booleanParents(network, node)));
  // Filtering the present parents, instead of counting spec.parentIds, leaves out ids that are no
  // longer parents. With parentIds a, b, c and only a and b still linked, the count passed on is
  // 2. The order is that of the parents, not that in which they were ticked.
  const selected = parents.filter(({ id }) => spec.parentIds.includes(id));
  // Names for the error banner. The id stands in when the network has no such node or its name is
  // empty, so the message still points at something.
  const lost = lostInputs(network, node).map(
    (id) => network.nodes.find((each) => each.id === id)?.name || id,
  );
  // Takes the complete spec, so callers spread or derive from the current one and lose no other
  // setting. The store is read with getState because this runs in event handlers, where a hook
  // can't be called.
  const commit = (next: BooleanFunctionSpec) =>
    useModelStore.getState().setBooleanNpt(node.id, next, undefined, networkId);
  return (
    <div className={styles.form}>
      {lost.length > 0 && <Banner intent="error">{PROBLEM_TEXTS.lostInput(lost)}</Banner>}
      <div className={styles.line}>
        <span className={styles.word}>Function</span>
        <Chooser
          label="Function"
          unknown={spec.fn}
          value={spec.fn}
          options={BOOLEAN_FUNCTIONS.map(({ key, label }) => [key, label] as const)}
          onChange={(fn) => commit(withFunction(spec, fn))}
        />
      </div>
      <div>{BOOLEAN_FUNCTIONS.find(({ key }) => key === spec.fn)?.help}</div>
      <div className={styles.note}>
        These are static (combinatorial) fault-tree gates. For time-based gates — priority-AND, spares,
        sequencing — model components as continuous time-to-failure nodes and use the pand(…) function.
      </div>
      {parents.length === 0 && (
        <div>This node has no Boolean parents — boolean functions combine Boolean parents.</div>
      )}
      {parents.length > 0 && (
        <div>
          <div className={styles.title}>Parents</div>
          {parents.map(({ id, ...parent }) => (
            <div key={id}>
              <Checkbox
                label={gateInputName({ id, ...parent })}
                checked={spec.parentIds.includes(id)}
                onChange={(_, { checked }) =>
                  commit(
                    withParent(
                      spec,
                      id,
                      checked === true,
                      parents.map((each) => each.id),
                    ),
                  )
                }
              />
            </div>
          ))}
        </div>
      )}
      {parents.length > 0 && spec.fn === 'mfromn' && (
        <LeastTrueField spec={spec} count={selected.length} onChange={commit} />
      )}
      {parents.length > 0 && isNoisy(spec.fn) && (
        <Strengths node={node} spec={spec} parents={selected} onChange={commit} />
      )}
      <GeneratedExpression
        text={booleanFunctionExpression(network, node, functionOfParents(network, node, spec))}
        note={selected.length ? undefined : 'Select at least one parent.'}
      />
    </div>
  );
}

/** A parent that is linked twice is offered once. */
function distinct<Entry extends { id: string }>(entries: Entry[]): Entry[] {
  // A Map keeps the place of a key's first entry but the value of its last. Entries a, b, a
  // therefore come out as a, b, where a is the later of the two objects.
  return [...new Map(entries.map((entry) => [entry.id, entry])).values()];
}

interface FunctionPartProps {
  spec: BooleanFunctionSpec;
  /**
   * Expects the whole spec, not just the changed part.
   */
  onChange(spec: BooleanFunctionSpec): void;
}

/**
 * Edits m for the gate that needs at least m true parents. The count is that of the selected
 * parents, which limits the field and is handed to withLeastTrue with each typed text.
 */
function LeastTrueField({ spec, count, onChange }: FunctionPartProps & { count: number }) {
  const styles = useFormStyles();
  /** What the user types; nothing while the field has no focus. */
  const [typed, setTyped] = useState<string>();
  // A spec without m counts as 1. With m at 3 and 2 parents selected, 3 > 2 marks the field as
  // wrong. With none selected the limit is still 1, so the default is not marked.
  const { m = 1 } = spec;
  // Parents may have gone since: then the gate is never true.
  const isWrong = m > Math.max(1, count);
  // The field shows the typed text by ?? and not by ||, so an emptied field stays empty while it
  // has the focus. On blur the text is dropped and m from the spec shows again, whatever was
  // typed.
  return (
    <div className={styles.line}>
      <span className={styles.word}>m (at least)</span>
      <Input
        size="small"
        type="number"
        min={1}
        max={count}
        aria-label="m (at least)"
        aria-invalid={isWrong}
        className={mergeClasses(styles.field, isWrong && styles.invalid)}
        style={{ width: 64 }}
        value={typed ?? String(m)}
        onChange={(_, { value }) => {
          setTyped(value);
          // The spec changes with each keystroke, not on blur, so the expression below follows the
          // typing. The raw text is kept apart from it, else the value coming back from the spec
          // would replace what is being written.
          onChange(withLeastTrue(spec, value, count));
        }}
        onBlur={() => setTyped(undefined)}
      />
      <span className={styles.note}>of {count} selected</span>
    </div>
  );
}

interface StrengthsProps extends FunctionPartProps {
  node: Node;
  /**
   * The selected parents only; one that isn't ticked gets no strength field.
   */
  parents: ParentEntry[];
}

/** How strongly each parent acts, and what happens when none does. */
function Strengths({ node, spec, parents, onChange }: StrengthsProps) {
  const styles = useFormStyles();
  // The node's own constants, whose names may be entered in place of a number. For noisyor the
  // labels speak of True parents making the child True; for the other noisy gate the two words
  // change places, so the leak reads P(False | all parents True).
  const constants = node.configuration.variables ?? [];
  // What an acting parent is, and makes of the child, and what the others are.
  const [acting, idle] = spec.fn === 'noisyor' ? ['True', 'False'] : ['False', 'True'];
  const names = constants.map(({ name }) => name).join(', ');
  return (
    <>
      <div className={styles.title}>
        Strengths — P(child {acting} | only this parent {acting}), without the leak
      </div>
      {parents.map(({ id, ...parent }) => (
        <div key={id} className={styles.line} style={{ flexWrap: 'nowrap' }}>
          <span>{gateInputName({ id, ...parent })}</span>
          <ProbabilityOrConstantField
            label={`Strength of ${parent.name || id}`}
            value={String(entryOf(spec.probs, id) ?? '0.5')}
            constants={constants}
            onCommit={(text) => onChange({ ...spec, probs: { ...spec.probs, [id]: text } })}
          />
        </div>
      ))}
      <div className={styles.line} style={{ flexWrap: 'nowrap' }}>
        <span>
          Leak (baseline){' '}
          <span className={styles.note}>
            P({acting} | all parents {idle})
          </span>
        </span>
        <ProbabilityOrConstantField
          label="Leak (baseline)"
          value={String(spec.leak ?? '0')}
          constants={constants}
          onCommit={(leak) => onChange({ ...spec, leak })}
        />
      </div>
      <div className={styles.note}>
        Each value is a probability (0–1){constants.length > 0 && `, or a constant: ${names}`}. Invalid values
        are outlined in red.
      </div>
    </>
  );
}
