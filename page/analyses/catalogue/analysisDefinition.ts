import type { FluentIcon } from '@fluentui/react-icons';
import type { ComponentType } from 'react';
import type { Analysis, AnalysisKind, AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';

export interface AnalysisPageProps<A extends Analysis = Analysis> {
  analysis: A;
  /** The view that the analysis is opened on; only for the page's start. */
  startView?: string;
  /** It stands in a window, which has a title and the way back of its own. */
  embedded?: boolean;
}

/** The parts of the menu of new analyses and of the commands. "Causal" is only there for a causal network. */
export type AnalysisSection = 'Analyses' | 'Learning networks' | 'Causal';

/** A text, and what its tip says in full. */
export interface ShortText {
  text: string;
  full: string;
}

/** All that is particular to a kind of analysis. What is left out is as it is for most. */
export interface AnalysisDefinition<A extends Analysis = Analysis> {
  kind: A['kind'];
  /** "Tail and risk analysis" */
  title: string;
  /** Begins the numbered titles of new ones: "Tail and risk 2". */
  word: string;
  icon: FluentIcon;
  /** Loads the page, when the first analysis of the kind is shown. */
  page(): Promise<ComponentType<AnalysisPageProps<A>>>;

  /** Where a new one is offered; nowhere without a section. */
  section?: AnalysisSection;
  /** Of its command, when that is not "analysis." and the kind. */
  commandId?: string;
  /** Begins the command's menu, when that is not "New " and the title: "New comparison across networks". */
  newLabel?: string;
  /** Further words that find the command: "var, tail". */
  keywords?: string;
  /** Views of the page that have commands of their own. */
  views?: Record<string, { label: string; icon: FluentIcon; keywords?: string }>;
  /** For a kind that can only be opened for some networks. */
  networks?: AnalysedNetworks;
  /** It is about one node: a new one takes the node selected. */
  hasTarget?: boolean;
  /** Why no new one can be added to this model now, in a few words. */
  obstacle?(model: Model): string | undefined;
  /** Adds a new one, where that takes more than the active network and case. Answers its id when it did. */
  add?(): string | undefined;

  /** The nodes that it is about, below its title on the card. */
  subtitle?(model: Model, analysis: A): ShortText | string | undefined;
  /** Ends its line in the menu of the command, after what it covers: "favours Pumps". */
  hint?(model: Model, analysis: A): string | undefined;
  /** It is about networks that the user chose, so its title names them and not "whole model". */
  namesNetworks?: boolean;
  /** Its page has no field for the case, so the line below its title names it. */
  namesCase?: boolean;
  /** The badge of its engine, where `engine` doesn't say it. */
  engineLabel?(analysis: A): string | undefined;

  /** The engines that can compute it, and whether they read the results of its cases. Usually `{ tpx: 'results' }`. */
  engines?: { [Engine in AnalysisEngine]?: 'results' | 'model' };
  /** Computes it anew from its settings without its page, and stores no result. Without this it is never computed in a batch. */
  recompute?(run: RecomputeRun, analysis: A): Promise<Recomputed>;
}

interface AnalysedNetworks {
  /** Those that it can be opened for. */
  list(model: Model): { id: string; name: string }[];
  /** "Test": what is done with one. */
  verb: string;
  /** "Test a learning network": above them in the menu. */
  header: string;
  /** What the gallery offers while there are none: "learning network", under this family, after these words. */
  missing: { what: string; family: string; message: string };
}

export type AnalysisEngine = 'tpx' | 'dd';

export interface RecomputeRun extends AnalysisRun {
  /** With the results of the cases that are read. */
  model: Model;
  engine: AnalysisEngine;
  /** The cases that the analysis reads, its own first. */
  caseIds: string[];
}

/** A new result, in the form in which the page of its kind stores it. */
export interface Recomputed {
  data: unknown;
  /** As the analysis stores it. */
  engine: string;
  /** When it reads more than the analysis's own case. */
  caseIds?: string[];
}

/** A kind's definition, checked against its own settings. Lists hold the definitions of all kinds alike. */
export function defineAnalysis<Kind extends AnalysisKind>(
  definition: { kind: Kind } & AnalysisDefinition<AnalysisOf<Kind>>,
): AnalysisDefinition {
  return definition as unknown as AnalysisDefinition;
}
