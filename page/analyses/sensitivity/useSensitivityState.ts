import { useEffect, useMemo, useRef, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { useFollowed } from '../../widgets/useFollowed';
import { type ScopeEntry, WHOLE_MODEL } from '../particles/particleScope';
import { type ParticleRead, useParticleRead } from '../particles/useParticleRead';
import { claimAnalysisRun, settleAnalysisRun } from '../run/analysisRunRequests';
import { type AnalysisRunStatus, assessAnalysisStatus } from '../run/analysisRunStatus';
import { answerAnalysisRunRequest } from './answerAnalysisRunRequest';
import { explainSensitivityError } from './explainSensitivityError';
import { keepTopInputs } from './keepTopInputs';
import { type OtherCases, useOtherCases } from './otherCasesBatch';
import {
  followedChoices,
  movedChoices,
  refusalOf,
  type SensitivityCandidates,
  type SensitivityChoices,
  sensitivityCandidates,
  startChoices,
} from './sensitivityCandidates';
import {
  inputsOf,
  isChanged,
  presentAnalysis,
  questionOf,
  readAndStore,
  readOtherCases,
  reportOfCase,
} from './sensitivityRuns';
import type { CaseReport, SensitivityAnalysis, SensitivityView } from './sensitivityTypes';

export interface SensitivityState {
  analysis: SensitivityAnalysis;
  model: Model;
  choices: SensitivityChoices;
  change(part: Partial<SensitivityChoices>): void;
  /** Chooses another place to read: the inputs are then chosen anew. */
  move(place: Partial<SensitivityChoices>): void;
  candidates: SensitivityCandidates;
  /** The inputs that a run reads. */
  inputs: ScopeEntry[];
  usesParticles: boolean;
  read: ParticleRead;
  others: OtherCases;
  locked: boolean;
  /** Nothing can be chosen now. */
  fixed: boolean;
  stale: boolean;
  /** The choices are not those of the result. */
  dirty: boolean;
  status: AnalysisRunStatus;
  /** The stored report of the case shown, and what the views show of it. */
  report?: CaseReport;
  shown?: CaseReport;
  view: SensitivityView;
  setView(view: SensitivityView): void;
  /** Which of the tornado graphs is shown. */
  graphIndex: number;
  setGraphIndex(index: number): void;
  /** Whether the choices are shown beside a result; without one they are. */
  choicesOpen: boolean;
  setChoicesOpen(open: boolean): void;
  optionsOpen: boolean;
  setOptionsOpen(open: boolean): void;
  /** The result was made on another engine, which the user has to give up first. */
  engineWarning: boolean;
  setEngineWarning(up: boolean): void;
  /** The run button. */
  run(): void;
  /** Runs without the question about the engine, with draws from exact laws where asked. */
  runNow(sample?: boolean): Promise<boolean>;
}

const VIEWS: SensitivityView[] = ['tornado', 'mi', 'curves', 'table'];

/** What was chosen since the last result: the page may be closed for a while, or go on in a window. */
const unstored = new WeakMap<SensitivityAnalysis, SensitivityChoices>();

export function useSensitivityState(analysis: SensitivityAnalysis, startView?: string): SensitivityState {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const { settings } = analysis;
  const [chosen, setChoices] = useFollowed(() => {
    const left = unstored.get(analysis);
    return left ? movedChoices(model, particle, left, {}) : startChoices(model, particle, analysis);
  }, followedChoices);
  useEffect(() => void unstored.set(analysis, chosen), [analysis, chosen]);
  const askedView = VIEWS.find((each) => each === startView);
  const [view, setView] = useState(askedView ?? settings.defaultView ?? 'tornado');
  useEffect(() => {
    if (askedView) setView(askedView);
  }, [askedView]);
  const [graphIndex, setGraphIndex] = useFollowed(
    () => 0,
    (index) => index,
    { of: analysis, as: 'graph' },
  );
  const [choicesOpen, setChoicesOpen] = useState(false);
  const [optionsOpen, setOptionsOpen] = useState(false);
  const [engineWarning, setEngineWarning] = useState(false);
  const wholeModel = chosen.networkId === WHOLE_MODEL;
  const usesParticles = particle || wholeModel;
  const choices: SensitivityChoices = usesParticles ? chosen : { ...chosen, mode: 'manual' };
  const { caseId, target } = choices;
  const failure = useRef('');
  const read = useParticleRead({
    caseId,
    source: 'Sensitivity analysis',
    needsParticles: usesParticles,
    explain: (error) => {
      failure.current = explainSensitivityError(error);
      return failure.current;
    },
  });
  useSavedSetPickup(model, [caseId], usesParticles && read.caseReady && !read.calcedDD);
  const others = useOtherCases();

  const { networkId, targetNetwork } = choices;
  const candidates = useMemo(
    () => sensitivityCandidates(model, particle, { networkId, targetNetwork, target, caseId }),
    [model, particle, networkId, targetNetwork, target, caseId],
  );
  const inputs = inputsOf(choices, candidates);
  const report = reportOfCase(analysis, caseId);
  const engine = usesParticles ? 'tpx' : 'dd';
  const locked = !!analysis.locked;
  const stale = !!report && isAnalysisStale(model, analysis);
  const dirty =
    !!report && !read.running && !read.mustCalc && isChanged(model, particle, analysis, choices, candidates);
  const status = assessAnalysisStatus({
    ...read,
    // By discretisation the case's own results are not read.
    calcedDD: usesParticles && read.calcedDD,
    hasReport: !!report,
    stale,
    locked,
    configDirty: dirty,
    ready: !!target && inputs.length > 0,
  });

  const runNow = async (sample = choices.sample): Promise<boolean> => {
    const now = { ...choices, sample };
    const refusal = refusalOf(now, candidates, inputs, usesParticles);
    failure.current = refusal;
    if (refusal) {
      read.setError(refusal);
      return false;
    }
    if (sample !== choices.sample) setChoices({ ...chosen, sample });
    others.cancel();
    let from: Model | undefined;
    const done = await read.run(
      async (run) => {
        // A calculation that came before may have fixed nodes.
        const question = questionOf(run.model, particle, now, usesParticles);
        await readAndStore(analysis.id, question, run);
        from = run.model;
      },
      [targetNetwork, ...inputs.map(({ netId }) => netId)],
    );
    if (!done || !from) return false;
    const stored = reportOfCase(presentAnalysis(analysis.id) ?? analysis, caseId);
    setView((before) => viewAfterRun(stored, before));
    setGraphIndex(0);
    setChoicesOpen(false);
    setOptionsOpen(false);
    const further = now.selCases.filter((id) => id !== caseId);
    void readOtherCases(
      others,
      { analysisId: analysis.id, model: from, particle, usesParticles, choices: now },
      further,
    );
    return true;
  };
  const run = () => {
    if (report && analysis.engine && analysis.engine !== engine) setEngineWarning(true);
    else void runNow();
  };

  // A request from outside may run twice, the second time with the page as it then is.
  const latestRun = useRef(runNow);
  useEffect(() => {
    latestRun.current = runNow;
  });
  const request = useCommandRequests((state) => state.analysisRun);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request is taken once, with the page as it then is
  useEffect(() => {
    if (request?.id !== analysis.id || !claimAnalysisRun(request.nonce)) return;
    const asked = {
      analysis,
      caseId,
      candidates,
      target,
      hasInputs: inputs.length > 0,
      failure,
      runNow: (sample?: boolean) => latestRun.current(sample),
    };
    const { nonce, stop } = request;
    stop?.addEventListener('abort', read.cancel);
    void answerAnalysisRunRequest(asked).then((answer) => {
      stop?.removeEventListener('abort', read.cancel);
      settleAnalysisRun(nonce, answer);
    });
  }, [request, analysis.id]);

  const top = choices.mode === 'auto' ? choices.topN : choices.manualTopN;
  return {
    analysis,
    model,
    choices,
    change: (part) => setChoices({ ...choices, ...part }),
    move: (place) => setChoices(movedChoices(model, particle, choices, place)),
    candidates,
    inputs,
    usesParticles,
    read,
    others,
    locked,
    fixed: locked || read.running,
    stale,
    dirty,
    status,
    report,
    shown: report && top ? keepTopInputs(report, top) : report,
    view,
    setView,
    graphIndex,
    setGraphIndex,
    choicesOpen,
    setChoicesOpen,
    optionsOpen,
    setOptionsOpen,
    engineWarning,
    setEngineWarning,
    run,
    runNow,
  };
}

/** The view stays while it has something to show. */
function viewAfterRun(report: SensitivityReport | undefined, before: SensitivityView): SensitivityView {
  const available: Record<SensitivityView, boolean> = {
    mi: !!report?.mutualInformation?.length,
    tornado: !!report?.tornadoGraphs?.length,
    curves: report?.engine === 'tpx' && !!report.sensitivityCurves?.length,
    table: !!report?.tables?.length,
  };
  if (available[before]) return before;
  return (['mi', 'tornado', 'curves'] as const).find((view) => available[view]) ?? 'table';
}
