import { useEffect, useState } from 'react';
import type { AgentBridge } from '../../../common/bridge/agentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { markAgentWindowShown } from '../../model/views/agentWindowShown';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { AgentQuestionDialog } from './AgentQuestionDialog';
import { agentInstructions, agentToolDefinitions } from './agentToolCatalogue';
import { showOnceUsed } from './agentWindow';
import { type OpenAgentQuestion, openModelFile, serveAgentCalls } from './serveAgentCalls';

/** Serves the modeller's tools to AI apps, in the desktop application. */
export function AgentHost() {
  const bridge = window.desktop?.agent;
  return bridge && <AgentHostBridge bridge={bridge} />;
}

/** Draws nothing but the question of a call that changes something. */
function AgentHostBridge({ bridge }: { bridge: AgentBridge }) {
  const [question, setQuestion] = useState<OpenAgentQuestion>();
  // The tools that look up functions find them read.
  useFunctionsMeta();
  useEffect(() => serveAgentCalls(bridge, setQuestion), [bridge]);
  useEffect(() => showOnceUsed(bridge), [bridge]);
  useEffect(() => {
    bridge.offer(agentToolDefinitions(), agentInstructions).then(
      // The page was loaded anew in a window that had been shown.
      ({ hidden }) => hidden || markAgentWindowShown(),
      (error) => console.error('[agents] the tools could not be offered', error),
    );
  }, [bridge]);

  const file = useModelStore(openModelFile);
  const title = useModelStore(({ showWelcome, fileName, model }) =>
    showWelcome ? '' : fileName || model.networks[0]?.name || '',
  );
  useEffect(() => {
    bridge
      .setState({ openFiles: file ? [file] : [], title })
      .catch((error) => console.error('[agents] the open file could not be told', error));
  }, [bridge, file, title]);
  return question && <AgentQuestionDialog question={question} />;
}
