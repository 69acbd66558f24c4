import type { Model, ParticleSettings } from '../../../common/document/documentTypes';
import { markLinkRoles } from '../links/linkRoles';
import { findDanglingReferences } from '../networks/danglingReferences';
import {
  learningMoveNotice,
  ownLearningNetworks,
  releaseOrphanGeneratedNetworks,
} from '../networks/generatedMigrations';
import { type NetworkIdRepair, repairNetworkIds } from '../networks/networkIdRepair';
import type { SaveTarget } from '../store/storeRecords';
import { offerDanglingRepair } from './danglingRepairOffer';
import { inDialogTurn, modelPutInPlace, noticeInTurn } from './dialogTurns';
import {
  adaptiveModeNotice,
  identifierRepairNotice,
  keptNetworksNotice,
  linkRolesNotice,
  strippedSettingsNotice,
} from './openNotices';

/** What every way of opening a model ends in. It is the second argument of the store's `setModel`. */
export interface OpenedModel {
  model: Model;
  /** The file's name, to show. */
  name: string;
  /** Where Save may write; null when it must ask. */
  target: SaveTarget | null;
  /** What was done to invalid identifiers. */
  repair: NetworkIdRepair;
  /** Only for another tool's file. */
  conversion?: { source: string; formatTitle: string; warnings: string[] };
}

/** Brings a model that was just read in order, and tells the user what changed, one notice after another. */
export function repairModelAfterOpen(given: Model, name: string, target: SaveTarget | null): OpenedModel {
  const repair = repairNetworkIds(given);
  if (repair.renames.length || repair.repeated.length || repair.unfixable.length)
    identifierRepairNotice(repair);

  const particle = migrateParticleSettings(repair.model);
  if (particle.stripped.length) noticeInTurn(...strippedSettingsNotice(particle.stripped));
  if (particle.autoCountDropped)
    noticeInTurn(
      'Auto-size setting retired',
      'This model was saved with the old auto-size flag; it has been dropped. Run to precision (Calculate menu) is how a run climbs to a precision now.',
    );
  if (particle.adaptiveMigrated) noticeInTurn(...adaptiveModeNotice);

  const released = releaseOrphanGeneratedNetworks(particle.model);
  if (released.kept.length) noticeInTurn(...keptNetworksNotice(released));

  const owned = ownLearningNetworks(released.model);
  const moved = learningMoveNotice(owned);
  if (moved) noticeInTurn('Learning networks under their analyses', moved);

  const roles = markLinkRoles(owned.model);
  if (roles.marked.length || roles.notMarked.length) noticeInTurn(...linkRolesNotice(roles));

  const { model } = roles;
  if (findDanglingReferences(model).length)
    inDialogTurn(async () => {
      if (await modelPutInPlace(model)) await offerDanglingRepair(model);
    });
  return { model, name, target, repair };
}

interface MigratedParticleSettings {
  model: Model;
  /** The networks that had settings of their own. */
  stripped: string[];
  autoCountDropped: boolean;
  adaptiveMigrated: boolean;
}

/** Older files set the particle engine for each network, and knew modes that are gone. */
function migrateParticleSettings(given: Model): MigratedParticleSettings {
  const stripped: string[] = [];
  const networks = given.networks.map((network) => {
    if (!network.settings?.particle) return network;
    stripped.push(network.name || network.id);
    const { settings, ...rest } = network;
    const { particle, ...own } = settings;
    return Object.keys(own).length ? { ...rest, settings: own } : rest;
  });
  const model = stripped.length ? { ...given, networks } : given;

  const older = (model.settings?.particle ?? {}) as ParticleSettings & { autoCount?: unknown };
  const { autoCount, targetSe, startCount, ...kept } = older;
  const autoCountDropped = 'autoCount' in older;
  const adaptiveMigrated = Number(targetSe) > 0;
  if (!autoCountDropped && !('targetSe' in older) && !('startCount' in older))
    return { model, stripped, autoCountDropped, adaptiveMigrated };
  const particle = adaptiveMigrated ? { ...kept, count: 1000 } : kept;
  const { particle: _older, ...settings } = model.settings!;
  return {
    model: { ...model, settings: Object.keys(particle).length ? { ...settings, particle } : settings },
    stripped,
    autoCountDropped,
    adaptiveMigrated,
  };
}
