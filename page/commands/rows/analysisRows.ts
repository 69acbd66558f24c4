/*
 * Turns kinds of analyses into commands for the Analysis tab. The facts about existing analyses
 * and suitable networks arrive as JSON in the conditions; each kind then takes one of two paths,
 * depending on whether it is limited to some networks. Both paths end in rows with a menu that can
 * also reopen existing analyses. The rows themselves change nothing: their callbacks call the
 * analysis actions or the store when the user picks them.
 */
import type { AnalysisDefinition, AnalysisSection } from '../../analyses/catalogue/analysisDefinition';
import { ANALYSIS_KINDS } from '../../analyses/catalogue/analysisKinds';
import { useModelStore } from '../../model/store/modelStore';
import { type Command, type CommandMenuItem, type CommandRow, section } from '../../widgets/commands/command';
import { offerNetworkFor, openAnalysisOfKind, openForNetwork, openOnView } from '../actions/analysisActions';
import type { AnalysisMenuFacts, ExistingAnalysis } from '../analysisMenuFacts';
import type { CommandConditions } from '../commandConditions';

/**
 * The sections appear in this order, and a kind whose section is not listed gets no command.
 */
const SECTIONS: AnalysisSection[] = ['Analyses', 'Learning networks', 'Causal'];

/** The commands of the given kinds of analyses, by section. */
export function analysisRows(
  { idle, hasNetwork, isCausal, analyses }: CommandConditions,
  kinds: readonly AnalysisDefinition[] = ANALYSIS_KINDS,
): Command[] {
  const facts: AnalysisMenuFacts = JSON.parse(analyses);
  // The Causal section is left out altogether unless `isCausal` holds.
  return SECTIONS.filter((name) => name !== 'Causal' || isCausal).flatMap((name) => {
    const rows = kinds
      .filter((each) => each.section === name)
      .flatMap((definition) => {
        const existing = facts.existing.filter(({ kind }) => kind === definition.kind);
        // A kind limited to some networks needs just `idle`, because without a suitable network
        // its command still leads to making one. Other kinds work on the active network and so
        // need `hasNetwork` as well.
        return definition.networks
          ? [{ ...rowForNetworks(definition, facts.networks[definition.kind], existing), enabled: idle }]
          : rowsForAny(definition, existing).map((row) => ({ ...row, enabled: idle && hasNetwork }));
      });
    return section('Analysis', name, rows);
  });
}

/** A new analysis of the active network, and one command for each of its views. */
function rowsForAny(definition: AnalysisDefinition, existing: ExistingAnalysis[]): CommandRow[] {
  const { title, word, views = {}, newLabel = `New ${title.toLowerCase()}` } = definition;
  const first = placeOf(definition);
  // Each view gets an id below that of its kind, such as 'analysis.x.trend' for a view 'trend' of
  // a kind 'x' without a `commandId`. Its keywords come as one string parted by a comma and a
  // space.
  const onView = Object.entries(views).map(([view, { keywords, ...shown }]) => ({
    ...shown,
    id: `${first.id}.${view}`,
    keywords: keywords?.split(', '),
    run: () => openOnView(definition, view),
  }));
  // Views come first and existing analyses below them; the line between the two is drawn when
  // there are views to part from. With neither, the list is empty and the main row gets no menu.
  const menu = [
    ...(onView.length ? [{ header: 'Open on a view' }] : []),
    ...onView.map(({ label, icon, run }) => ({ label, icon, onClick: run })),
    ...existingItems(existing, onView.length > 0),
  ];
  // The first row is the kind itself. The views follow as palette rows with the kind's `word`
  // before their label, since there they stand without the menu header that gives them context.
  return [
    {
      ...first,
      run: () => openAnalysisOfKind(definition),
      ...(menu.length && { menu, menuPrimaryLabel: newLabel }),
    },
    ...onView.map((row) => ({ ...row, label: `${word}: ${row.label}`, paletteOnly: true })),
  ];
}

/** A kind that is for some networks only opens for one of them, or leads to where such a network is made. */
function rowForNetworks(
  definition: AnalysisDefinition,
  offered: { id: string; name: string }[],
  existing: ExistingAnalysis[],
): CommandRow {
  // Relies on the caller having checked that `networks` is set.
  const { verb, header, missing } = definition.networks!;
  // The first network offered is the default: the command runs for it and names it. With none
  // offered, running the command and its primary label both turn to creating one, and the header
  // and divider are left out.
  const [first] = offered;
  const create = () => offerNetworkFor(definition);
  return {
    ...placeOf(definition),
    run: first ? () => openForNetwork(definition, first.id) : create,
    menuPrimaryLabel: first
      ? `${verb} ${first.name || 'this network'}`
      : `Create a ${missing.what} to ${verb.toLowerCase()}`,
    menu: [
      ...(first ? [{ header }] : []),
      ...offered.map(({ id, name }) => ({
        label: name || id,
        onClick: () => openForNetwork(definition, id),
      })),
      ...(first ? [{ divider: true as const }] : []),
      { label: `Create a ${missing.what}…`, onClick: create },
      ...existingItems(existing, true),
    ],
  };
}

/**
 * A `commandId` replaces the id made from the kind; the ids of the views build on whichever is
 * used.
 */
function placeOf({ kind, title, icon, commandId, keywords }: AnalysisDefinition) {
  return { id: commandId ?? `analysis.${kind}`, label: title, icon, keywords: keywords?.split(', ') };
}

function existingItems(existing: ExistingAnalysis[], isBelowOthers: boolean): CommandMenuItem[] {
  // Returning nothing here keeps a header or a divider from standing without entries below it.
  if (!existing.length) return [];
  return [
    ...(isBelowOthers ? [{ divider: true as const }] : []),
    { header: 'Open existing' },
    ...existing.map(({ id, title, hint }) => ({
      label: title,
      hint,
      onClick: () => useModelStore.getState().openAnalysis(id),
    })),
  ];
}
