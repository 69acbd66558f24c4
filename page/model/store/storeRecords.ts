import type { Observation, Position, SharpenRequest } from '../../../common/document/documentTypes';
import type { DbnPrecisionRequest } from '../../../common/routes/dynamicTypes';
import type { FloatingSectionKind } from './storeModelHelpers';

/** A store field that asks a view to do something once; the nonce rises with every request. */
export interface Request {
  nonce: number;
}

export function nextNonce(previous: Request | null): number {
  return (previous?.nonce ?? 0) + 1;
}

export type Workspace = 'network' | 'model' | 'data' | 'analyses' | 'elicitation';
export type Direction = 'LR' | 'RL' | 'TB' | 'BT';

/** Where Save writes; without a target it asks. */
export type SaveTarget =
  { kind: 'desktop'; path: string } | { kind: 'browser'; handle: FileSystemFileHandle };

/** The item of the user's library that the model came from. */
export interface LibraryOrigin {
  /** The name of the item's folder. */
  path: string;
  title: string;
}

export interface FocusRequest extends Request {
  id: string;
  networkId?: string;
  minZoom?: number;
}

/** An action that a button or command asks of the canvas or the model map. */
export interface GraphActionRequest extends Request {
  action: string;
  dir?: Direction;
  format?: string;
  arrange?: unknown;
}

export type ModelActionRequest = GraphActionRequest;

export interface PanelRequest extends Request {
  side: 'left' | 'right';
  /** Null turns the panel over. */
  open: boolean | null;
}

export interface HighlightRequest extends Request {
  /** Node ids on the canvas; network ids and "group:<id>" on the model map. */
  nodes: string[];
  /** "<parent>-><child>" on the canvas; link keys on the model map. */
  edges: string[];
  focus: string | null;
  red?: boolean;
}

/** How far a d-connection reaches beyond its network. */
export interface ConnectedReach {
  networks: string[];
  links: string[];
  focus: string;
}

export interface ElicitationFocus {
  network: string;
  node: string;
  request?: 'signOff' | 'fitMainEffects';
}

export interface AnalysisWindow {
  /** An analysis id, or "net:" and a network id. */
  id: string;
  pinned: boolean;
  pos?: Position;
}

/** Progress of a calculation of several analyses. */
export interface RecomputeProgress {
  done: number;
  total: number;
  /** How many gave a result that was stored. */
  ok: number;
  /** `needsParticles`: a calculation of what it reads would help. */
  failed: { id: string; title: string; reason: string; needsParticles?: boolean }[];
  calculating?: boolean;
  current?: string;
}

export interface PinnedCard {
  /** "<kind>:<network id>:<node id>". */
  key: string;
  kind: FloatingSectionKind;
  networkId: string;
  nodeId: string;
}

export interface PinnedModelCard {
  /** "mc:<card>:<network id>". */
  key: string;
  card: string;
  networkId: string;
}

/** A modal dialog, with what it was opened for. */
export type Dialog =
  | { kind: 'about' | 'versions' | 'junctionTrees' }
  | { kind: 'gallery'; family: string | null }
  | { kind: 'exportFitted'; networkId: string }
  | { kind: 'rollUp'; networkIds: string[] }
  | { kind: 'matrixModel'; replaceEmpty?: string };

export type NotesTarget =
  | { kind: 'model' }
  | { kind: 'network'; networkId: string }
  | { kind: 'node'; networkId: string; nodeId: string };

/** The learning construct to edit, or what a new one starts with. */
export interface ConstructDialog {
  editId: string | null;
  init: ConstructDialogInit | null;
}

export interface ConstructDialogInit {
  construct?: string;
  preset?: string;
  /** The empty network that the new one replaces. */
  replaceEmpty?: string;
}

export interface CalcProgress {
  label: string;
  current: number;
  total: number;
  message?: string;
  networkIds?: string[];
  /** How many cases are calculated. */
  cases?: number;
}

/** The stage shown of a calculation in several stages. */
export interface CalcStageProgress {
  /** From 1. */
  index: number;
  total: number;
  what: string;
  detail?: string;
  startedAt: number;
  seqStartedAt: number;
  stages?: unknown;
  lastMs?: unknown;
  work?: unknown;
}

/** A finding that the engine refused, as it was then. */
export interface RefusedFinding {
  dataSet: string;
  network: string;
  node: string;
  message: string;
  snapshot?: Observation | string | null;
}

/** The last run to a precision. */
export interface AccuracyRun {
  at: number;
  dataSetId: string;
  target: number;
  max: number;
  startCount?: number;
  seed?: number;
  elapsedMs?: number;
  sharpen?: SharpenRequest;
}

/** What a calculation is asked for; without anything it calculates what has no results yet. */
export interface RunRequest {
  /** Every network in every case, also those with results. */
  force?: boolean;
  /** Run the whole model to a precision, starting with so many particles. */
  refine?: { startCount?: number; target?: number };
  /** Run one figure to a precision. */
  sharpen?: SharpenRequest;
  maxParticles?: number;
  /** Take every exact route that the engine has offered, or those with these keys. */
  takeOffered?: boolean;
  takeOffers?: string[];
  /** Nobody asked: it follows a change of the model. */
  auto?: boolean;
  /** Exactly these networks in these cases. */
  stage?: { networkIds: string[]; caseIds: string[] };
  /** No other networks. */
  only?: string[];
  /** Dynamic networks that are calculated in this same calculation. */
  coreDbn?: DbnRef[];
  /** How precise they are to be. */
  dbnPrecision?: DbnPrecisionRequest;
}

/** A dynamic network that is to be calculated; with `caseIds` when its answers differ by case. */
export interface DbnRef {
  id: string;
  caseIds?: string[];
}

/** How reading a data table's linked file went. */
export interface DataLinkState {
  status: 'unsupported' | 'reading' | 'missing' | 'error' | 'changed' | 'ok';
  message?: string;
  /** The rows of the table as this was found; another model has others, and the file is read again. */
  rows?: string[][];
  /** Where the file was found, or looked for. */
  path?: string;
}
