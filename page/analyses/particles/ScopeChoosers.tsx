import { Switch } from '@fluentui/react-components';
import { engineTitle } from '../../../common/document/engineChoice';
import { MISSING_NETWORK_PARTICLES_TEXT } from '../../calculation/results/resultLines';
import { SAVED_RESULTS_NOTE } from '../../kit/blocks/AnalysisRunBar';
import { MutedText } from '../../kit/text/MutedText';
import { userNetworks } from '../../model/networks/ownedNetworks';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { Chooser, StatusLine } from '../blocks/Choosers';
import { CasePicker } from '../pickers/CasePicker';
import { describeParticleRecalc } from '../run/analysisRunStatus';
import { calculationReason } from './particleReadiness';
import { overTimeNote, WHOLE_MODEL } from './particleScope';
import { firstNetworkId, type ParticlePage, type ParticlePageState } from './useParticlePage';

interface ScopeChoosersProps {
  page: ParticlePage;
  disabled: boolean;
  /** Called after another network or the whole model was chosen. */
  onNetworkChange?(): void;
  /** Shows the only network of a model too. */
  showOnly?: boolean;
}

/** The case and the network that a page reads. */
export function ScopeChoosers({ page, disabled, onNetworkChange, showOnly = false }: ScopeChoosersProps) {
  const { model, caseId, setCaseId, networkId, setNetworkId, scope } = page;
  const { wholeModel, canWholeModel, combineAll } = scope;
  const isSeveral = userNetworks(model).length > 1;
  const choose = (id: string) => {
    setNetworkId(id);
    onNetworkChange?.();
  };
  return (
    <>
      <Chooser label="Case">
        <CasePicker value={caseId} onChange={setCaseId} disabled={disabled} />
      </Chooser>
      {(isSeveral || combineAll || showOnly) && (
        <Chooser label={wholeModel ? 'Scope' : 'Network'}>
          {!wholeModel && (isSeveral || showOnly) && (
            <NetworkPicker
              value={networkId}
              onChange={choose}
              disabled={disabled}
              triggerStyle={{ minWidth: 130 }}
            />
          )}
          {/* Also the way back to one network when the model's networks are no longer joined. */}
          {(canWholeModel || wholeModel) && (
            <Switch
              label="Whole model"
              checked={wholeModel}
              disabled={disabled}
              onChange={(_, { checked }) => choose(checked ? WHOLE_MODEL : firstNetworkId(model))}
            />
          )}
        </Chooser>
      )}
    </>
  );
}

interface ScopeNoteProps {
  page: ParticlePage;
  /** For a model whose networks are all calculated as one. */
  combined: string;
  /** For networks that are joined by their links. */
  joined(networks: number): string;
  /** Follows the network's name where the whole model can be chosen. */
  offer: string;
}

/** Says which nodes can be chosen together; nothing in a model of one network. */
export function ScopeNote({ page, combined, joined, offer }: ScopeNoteProps) {
  const { model, networkId, scope } = page;
  const overTime = overTimeNote([scope.netById.get(networkId)]);
  if (overTime) return <MutedText>{overTime}</MutedText>;
  if (userNetworks(model).length < 2) return null;
  const name = scope.netById.get(networkId)?.name || networkId;
  const text = scope.wholeModel
    ? `Whole-model scope: ${scope.combineAll ? combined : joined(scope.joinedNetIds.size)}`
    : `Scope: the ${name} network.${scope.canWholeModel ? ` ${offer}` : ''}`;
  return <span style={{ color: 'var(--colorNeutralForeground3)' }}>{text}</span>;
}

export interface ParticleStatusTexts {
  /** Ends the reason for a case on discretisation: "the bivariate plot needs". */
  needs?: string;
  /** Said in place of that reason while the case has to be calculated. */
  mustCalculate?: string;
  /** While too little is chosen. */
  notReady?: string;
  /** The choices differ from those of the result. */
  changed: string;
  /** What has to change before running again is of use. */
  upToDate: string;
  /** Without a result. */
  nothingYet: string;
}

interface ParticleStatusProps {
  page: Pick<ParticlePage, 'analysis' | 'model' | 'read'>;
  state: Omit<ParticlePageState, 'fixed'>;
  texts: ParticleStatusTexts;
}

/** Says how it stands with the result, and what running again would do. */
export function ParticleStatus({ page, state, texts }: ParticleStatusProps) {
  const text = statusText(page, state, texts);
  // Before the first run there is nothing to warn of, and the page itself says what to choose.
  if (!state.hasReport && [texts.notReady, texts.nothingYet].includes(text)) return null;
  return <StatusLine tone={state.hasReport ? state.status.tone : 'neutral'}>{text}</StatusLine>;
}

function statusText(
  { analysis, model, read }: ParticleStatusProps['page'],
  { hasReport, locked, stale, dirty, ready, status }: ParticleStatusProps['state'],
  { needs = '', mustCalculate, notReady, changed, upToDate, nothingYet }: ParticleStatusTexts,
) {
  if (notReady && !ready) return notReady;
  if (locked) return 'locked — showing the preserved result';
  if (status.swarmOnly) return SAVED_RESULTS_NOTE;
  if (read.notInLastCalc && read.swarmReady) return MISSING_NETWORK_PARTICLES_TEXT;
  if (read.mustCalc)
    return mustCalculate ?? `${calculationReason(read, needs)}. ${describeParticleRecalc(model)}`;
  if (stale) return `the model changed since this was computed — Recalculate to bring it up to date`;
  if (dirty) return changed;
  if (!hasReport) return nothingYet;
  return `up to date (${engineTitle(analysis.engine ?? 'tpx')}) — Recalculate only after changing ${upToDate}`;
}
