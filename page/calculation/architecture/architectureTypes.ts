import type { CrossNetworkPlan } from '../../../common/document/crossNetworkPlan';
import type { CrossNetworkMode } from '../../../common/document/documentTypes';
import type { LinkMechanism } from '../../rules/links/linkMechanism';

/** How the networks of a model are calculated together, and what passes between them. */
export interface CalcArchitecture {
  particle: boolean;
  /** The mode in force: under dynamic discretisation nothing is combined. */
  mode: CrossNetworkMode;
  plan: CrossNetworkPlan;
  counts: Record<LinkMechanism, number>;
  /** The networks that feed several others, the one with the most first. */
  hubs: CommonSource[];
  chains: NetworkSeries[];
  /** What statistic links pass → how many do. */
  statisticTypes: ReadonlyMap<string, number>;
  mismatches: ParticleMismatch[];
  /** The same in words. */
  sentences: string[];
}

export interface CommonSource {
  networkId: string;
  networkName: string;
  mechanism: 'feed' | 'statistic';
  /** Network names. */
  targets: string[];
  linkCount: number;
}

/** A quantity passed from network to network through nodes of the same id. */
export interface NetworkSeries {
  mechanism: LinkMechanism;
  /** The node's id. */
  carried: string;
  networkNames: string[];
  linkType: string;
}

/** In the last run a network had more particles than its one-way source. */
export interface ParticleMismatch {
  sourceName: string;
  targetName: string;
  sourceParticles: number;
  targetParticles: number;
}
