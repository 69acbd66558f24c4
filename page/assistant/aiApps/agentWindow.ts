import type { AgentBridge } from '../../../common/bridge/agentTypes';
import type { Model } from '../../../common/document/documentTypes';
import { keepHiddenWork } from '../../files/autosave/autosave';
import { adoptOpenedModel } from '../../files/fileActions';
import { leaveField } from '../../kit/controls/leaveField';
import { modelFileContents } from '../../model/document/writeModelText';
import { reopenRecentModel } from '../../model/files/openModel';
import { automaticRunEnded, CALCULATION_RUNNING } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { agentWindowShown, markAgentWindowShown } from '../../model/views/agentWindowShown';
import { beginTurn, createToolContext } from '../turn/toolContext';
import type { AgentWindowActions, ToolContext, TurnHolder } from '../turn/toolTypes';
import { fileNameOf } from './modelFilePaths';

const store = useModelStore.getState;

const STILL_CALCULATING = { error: `${CALCULATION_RUNNING.title}. ${CALCULATION_RUNNING.message}` };

/** The file that a tool wrote while the window was hidden: no file of the user's, so Save may go on writing it. */
let writtenWhileHidden: string | undefined;

/** What the tools of an AI app's call do in the page: as those of the assistant, and with the window and its file. */
export function agentContext(
  bridge: AgentBridge,
  turn: TurnHolder,
  stop: AbortSignal,
): ToolContext & { agentWindow: AgentWindowActions } {
  // How the user last worked says nothing about a window that nobody has seen.
  if (!agentWindowShown()) useModelStore.setState({ usageMode: 'build' });
  const context = createToolContext(turn, stop);
  return {
    ...context,
    async newModel(name) {
      if (!agentWindowShown()) await keepHiddenWork();
      return context.newModel(name);
    },
    agentWindow: {
      hidden: () => !agentWindowShown(),
      openFile: (path) => openFile(path, turn),
      saveNew: (path) => saveNew(bridge, path),
      show: () => show(bridge),
    },
  };
}

async function openFile(path: string, turn: TurnHolder): ReturnType<AgentWindowActions['openFile']> {
  if (!(await automaticRunEnded())) return STILL_CALCULATING;
  const isShown = agentWindowShown();
  if (!isShown) await keepHiddenWork();
  const opened = await reopenRecentModel({ name: fileNameOf(path), path });
  if (!opened || !(await adoptOpenedModel(opened, { isRecent: isShown }))) return STILL_CALCULATING;
  Object.assign(turn, beginTurn());
  const { name, conversion } = opened;
  if (!conversion) return { name };
  return { name, converted: { from: conversion.formatTitle, warnings: conversion.warnings } };
}

async function saveNew(bridge: AgentBridge, path: string): ReturnType<AgentWindowActions['saveNew']> {
  leaveField();
  const { model, buildSaveModel, setFileName, setSaveTarget, markSaved } = store();
  const written = agentWindowShown() ? buildSaveModel() : withoutFigures(model);
  const saved = await bridge.saveNew(path, await modelFileContents(written, path));
  if ('error' in saved || agentWindowShown() || store().model.id !== model.id) return saved;
  setFileName(fileNameOf(saved.path));
  setSaveTarget({ kind: 'desktop', path: saved.path });
  markSaved(model);
  writtenWhileHidden = saved.path;
  return saved;
}

/** Nobody is asked in a hidden window, and the AI app may read the file: results reach it only through `read_results`. */
function withoutFigures(model: Model): Model {
  return {
    ...model,
    networks: model.networks.map(({ dbnResult, dbnCaseResults, ...network }) => ({
      ...network,
      nodes: network.nodes.map(({ currentBounds, ...node }) => node),
    })),
    // By their names: a calculation leaves many more members in a case.
    dataSets: model.dataSets.map(
      ({ id, uid, active, displayable, observations, interventions, derivedFor }) => ({
        ...{ id, uid, active, displayable, observations, interventions, derivedFor },
        results: [],
      }),
    ),
    analyses: model.analyses?.map((each) =>
      each.kind === 'sensitivity' ? { ...each, data: undefined, computedAt: '' } : each,
    ),
  };
}

/** A hidden window stands in the taskbar all the same: once the user opens it there and works in it, it is his. */
export function showOnceUsed(bridge: AgentBridge): () => void {
  const used = new AbortController();
  const take = () => {
    used.abort();
    if (!agentWindowShown()) void show(bridge);
  };
  for (const press of ['pointerdown', 'keydown']) {
    window.addEventListener(press, take, { capture: true, signal: used.signal });
  }
  return () => used.abort();
}

async function show(bridge: AgentBridge): Promise<boolean> {
  const { shown } = await bridge.show();
  if (shown && !agentWindowShown()) {
    leaveChangedFile();
    markAgentWindowShown();
  }
  return shown;
}

/** Nobody agreed to the changes made while the window was hidden, so Save asks where to put them. */
function leaveChangedFile() {
  const { dirty, past, saveTarget, setSaveTarget } = store();
  const isOwn = saveTarget?.kind === 'desktop' && saveTarget.path === writtenWhileHidden;
  if (dirty && past.length && !isOwn) setSaveTarget(null);
}
