import { createContext, type ReactNode, useContext } from 'react';
import { useModelStore } from '../model/store/modelStore';

const NetworkContext = createContext('');

/** Makes a network the one that everything below works on. */
export function NetworkContextProvider({ networkId, children }: { networkId: string; children: ReactNode }) {
  return <NetworkContext value={networkId}>{children}</NetworkContext>;
}

/** The network that a view works on: the one set around it, else the active one. */
export function useCurrentNetworkId(): string {
  const active = useModelStore((state) => state.activeNetworkId);
  return useContext(NetworkContext) || active;
}

/** Whether the view works on a network other than the active one. */
export function useIsOtherNetworkContext(): boolean {
  const active = useModelStore((state) => state.activeNetworkId);
  const around = useContext(NetworkContext);
  return !!around && around !== active;
}
