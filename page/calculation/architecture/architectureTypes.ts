import type { CrossNetworkPlan } from '../../../common/document/crossNetworkPlan';
import type { CrossNetworkMode } from '../../../common/document/documentTypes';
import type { LinkMechanism } from '../../rules/links/linkMechanism';

/** How the networks of a model are calculated together, and what passes between them. */
export interface CalcArchitecture {
  /** The particle engine is the model's, or combines some of its networks. */
  particle: boolean;
  /** The mode in force: under dynamic discretisation nothing is combined. */
  mode: CrossNetworkMode;
  plan: CrossNetworkPlan;
  counts: Record<LinkMechanism, number>;
  /** The names, by id, of the networks that dynamic discretisation calculates. */
  discretised: ReadonlyMap<string, string>;
  /** How many of the One-way links lead into those networks, or out of them. */
  marginalLinks: number;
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
  /** "partly": some of its links are Combined, and others act as One-way. */
  mechanism: LinkMechanism | 'partly';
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
