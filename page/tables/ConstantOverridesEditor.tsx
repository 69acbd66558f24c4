/*
 * Draws a table with a row for each case and a column for each constant of a node, where a cell
 * can replace the constant's own value in that case. The editor decides from the model whether
 * there is anything to show; each cell then reads its own override from the store and writes it
 * back itself. Typed text stays in the cell until the field loses focus, so the store never sees
 * half a number. A blank cell means no override, and the constant's own value shows through as the
 * placeholder.
 */
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import type { Node } from '../../common/document/documentTypes';
import { isSteppedNetwork } from '../engine/planning/plannedNetworks';
import { isOutsideProbabilityRange } from '../kit/blocks/PropertyRow';
import { useTableStyles } from '../kit/blocks/useTableStyles';
import { commitOnEnter } from '../kit/controls/commitOnEnter';
import { AppTooltip, TruncationTooltip } from '../kit/controls/Tooltips';
import { MutedText } from '../kit/text/MutedText';
import { typedNumber } from '../kit/text/typedNumber';
import { networkById } from '../model/document/modelLookUps';
import { ownCases } from '../model/networks/ownedNetworks';
import { useModelStore } from '../model/store/modelStore';
import { useCurrentNetworkId } from '../widgets/NetworkContext';
import { ColorSwatch } from '../widgets/pickers/ColorSwatch';
import { probabilityConstants } from './constantRows';
import { useFormStyles } from './forms/useFormStyles';
import { tellOfNoNumber } from './tellOfNoNumber';

const useStyles = makeStyles({
  active: { '& td, & th[scope="row"]': { background: 'var(--colorBrandBackground2)' } },
  name: { fontFamily: 'var(--fontFamilyMonospace)' },
  case: { display: 'flex', alignItems: 'center', gap: '6px', maxWidth: '110px' },
  id: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

/** The values that the cases give a node's constants in place of their own. */
export function ConstantOverridesEditor({ node }: { node: Node }) {
  // The hooks stand before the early return below, because React needs the same hooks in the same
  // order at every render.
  const styles = useStyles();
  const form = useFormStyles();
  const table = useTableStyles();
  const model = useModelStore((state) => state.model);
  const networkId = useCurrentNetworkId();
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  // A row's position in this list also picks its colour swatch, so the order matters beyond the
  // layout.
  const cases = ownCases(model);
  const constants = node.configuration.variables ?? [];
  const network = networkById(model, networkId);
  // A run over time takes the constants' own values in every case.
  if (!constants.length || cases.length < 2 || isSteppedNetwork(network)) return null;
  const asProbabilities = probabilityConstants(network, node);
  return (
    <div className={form.form}>
      <div>
        <b>Case overrides</b> <MutedText>· blank = default</MutedText>
      </div>
      <div className={table.frame} style={{ width: 'fit-content' }}>
        <table className={table.table}>
          <thead>
            <tr>
              <th>Case</th>
              {constants.map(({ name, value }) => (
                <AppTooltip key={name} content={`default ${value}`} relationship="description">
                  <th>
                    <span className={styles.name}>{name}</span> <MutedText>· {value}</MutedText>
                  </th>
                </AppTooltip>
              ))}
            </tr>
          </thead>
          <tbody>
            {cases.map(({ id }, i) => (
              <tr key={id} className={mergeClasses(id === activeCaseId && styles.active)}>
                <th scope="row">
                  <span className={styles.case}>
                    <ColorSwatch index={i} />
                    <TruncationTooltip content={id}>
                      <span className={styles.id} style={{ fontWeight: id === activeCaseId ? 600 : 400 }}>
                        {id}
                      </span>
                    </TruncationTooltip>
                  </span>
                </th>
                {constants.map(({ name, value }) => (
                  <td key={name}>
                    <OverrideField
                      nodeId={node.id}
                      name={name}
                      caseId={id}
                      placeholder={String(value)}
                      isProbability={asProbabilities.includes(name)}
                    />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </div>
  );
}

interface OverrideFieldProps {
  nodeId: string;
  name: string;
  caseId: string;
  /** The constant's own value. */
  placeholder: string;
  /**
   * Only marks a value outside 0 to 1; such a value is stored all the same.
   */
  isProbability: boolean;
}

function OverrideField({ nodeId, name, caseId, placeholder, isProbability }: OverrideFieldProps) {
  const styles = useFormStyles();
  const networkId = useCurrentNetworkId();
  // Null when the case has no override. Node, constant, case and network together identify the
  // value, and reading and writing must use the same four.
  const stored = useModelStore((state) => state.constantObservationFor(nodeId, name, caseId, networkId));
  /** What the user types; nothing while the field has no focus. */
  const [typed, setTyped] = useState<string>();
  // Judges the stored value, not the text being typed, so the mark appears or goes only after a
  // commit.
  const isWrong = isProbability && stored !== null && isOutsideProbabilityRange(stored);
  const commit = () => {
    // Lets the field fall back to the stored value, also when the text is refused below. `typed`
    // still holds the text of this render, so the next line can read it.
    setTyped(undefined);
    const text = typed?.trim();
    const { setConstantObservation, clearConstantObservation } = useModelStore.getState();
    // Leaving a field untouched, or with the same text, writes nothing: with 0.3 stored, " 0.3 "
    // is trimmed to "0.3" and stops here. A blank field without an override stops here too.
    if (text === undefined || text === String(stored ?? '')) return;
    const value = typedNumber(text);
    // Blank text has to be caught before the number is looked at, as it means removing the
    // override and not a typing error.
    if (!text) clearConstantObservation(nodeId, name, caseId, networkId);
    else if (value === undefined) tellOfNoNumber(text);
    else setConstantObservation(nodeId, name, value, caseId, networkId);
  };
  return (
    <AppTooltip
      content={isWrong ? `${name} feeds an NPT probability — must be 0–1` : undefined}
      relationship="description"
    >
      <Input
        size="small"
        inputMode="decimal"
        className={mergeClasses(styles.field, isWrong && styles.invalid)}
        style={{ width: 72 }}
        aria-label={`${name} in ${caseId}`}
        aria-invalid={isWrong}
        placeholder={placeholder}
        value={typed ?? String(stored ?? '')}
        onChange={(_, { value }) => setTyped(value)}
        onBlur={commit}
        onKeyDown={commitOnEnter}
      />
    </AppTooltip>
  );
}
