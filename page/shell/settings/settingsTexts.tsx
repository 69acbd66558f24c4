/*
 * Holds the longer explanations of the settings pages: which engine's settings are shown and why,
 * and how to read the precision figures. Both are stateless and drawn as a `SettingsNote`, the
 * second one unfolded.
 */
import type { EngineName } from '../../../common/document/documentTypes';
import { SettingsNote } from './SettingsParts';

interface EngineSettingsNoteProps {
  /** The engine in force. */
  engine: EngineName;
  scope: 'model' | 'network';
  /**
   * Opens the sentence when the scope is a network. Without it the note begins as it does for a
   * model, while the advice on where to switch still follows `scope`.
   */
  networkName?: string;
}

/** Why only the settings of one engine are shown. */
export function EngineSettingsNote({ engine, scope, networkName }: EngineSettingsNoteProps) {
  const names = ['TRAVEX', 'Dynamic Discretisation'];
  // The first name is the engine in force. For `particle` that is TRAVEX; for another value
  // `toReversed` gives a swapped copy, so Dynamic Discretisation comes first.
  const [shown, other] = engine === 'particle' ? names : names.toReversed();
  const ofNetwork = scope === 'network';
  return (
    <SettingsNote>
      {ofNetwork && networkName ? (
        <>
          <b>{networkName}</b> calculates with
        </>
      ) : (
        'This model uses'
      )}{' '}
      the {shown} engine, so only its settings appear here. Your {other} settings are kept and reappear if you
      switch back ({ofNetwork ? 'change it in Model settings → Engine' : 'change it below'}, or per network in
      the Calculation card).
    </SettingsNote>
  );
}

/** How to read the ± beside a figure. */
export function PrecisionExplainer() {
  return (
    <SettingsNote whole>
      Every statistic shows its own ± (the 90% interval on the estimate). Within ±1% a figure is settled to
      its third digit; within ±5% it is a sound working figure; a band wider than the figure itself reads “not
      yet readable”. None of these is a problem with the model: it is how many particles have been run.{' '}
      <b>Run to precision</b> (Calculate menu) runs the model again until a rule is met: the whole model to a
      precision you set there, or one figure to a closeness you give.
    </SettingsNote>
  );
}
