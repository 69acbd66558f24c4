/*
 * Words what the user is told when opening has changed a model. Most functions here return a title
 * and message for the caller to pass to `noticeInTurn`; `identifierRepairNotice` queues its own,
 * since its title depends on what was found. None of them checks whether there is anything to
 * tell: `repairModelAfterOpen` calls them only when there is.
 */
import { counted } from '../../../common/text/countTexts';
import type { LinkRoles } from '../links/linkRoles';
import type { ReleasedNetworks } from '../networks/generatedMigrations';
import type { NetworkIdRepair } from '../networks/networkIdRepair';
import { noticeInTurn } from './dialogTurns';

/**
 * The order is that of the arguments of `noticeInTurn`, into which callers spread the pair.
 */
type Notice = [title: string, message: string];

/** How many of a kind are listed one by one. */
const LISTED = 5;

/** Tells which identifiers were changed, and which the user must look at. */
export function identifierRepairNotice({
  renames,
  repeated,
  unfixable,
}: Omit<NetworkIdRepair, 'model'>): void {
  // Seven changes give five lines, then "…and 2 more."; the empty text at the end becomes a blank
  // line before the next paragraph.
  const listed = (changes: readonly { from: string; to: string }[]) => [
    ...changes.slice(0, LISTED).map(({ from, to }) => `  • ${from}  →  ${to}`),
    ...(changes.length > LISTED ? [`  …and ${changes.length - LISTED} more.`] : []),
    '',
  ];
  const changed = [
    ...(renames.length
      ? [
          `Renamed ${counted(renames.length, 'network id')} to valid identifiers (spaces and punctuation aren’t allowed in ids):`,
          ...listed(renames),
        ]
      : []),
    ...(repeated.length
      ? [
          `${counted(repeated.length, 'id')} of networks, nodes or cases stood twice. What came later has a new one:`,
          ...listed(repeated),
        ]
      : []),
  ];
  // One sentence and a blank line, or nothing at all. These ids were not changed, so they are kept
  // apart from `changed`.
  const left = unfixable.length
    ? [
        `${counted(unfixable.length, 'node/constant id')} cannot be read in expressions: ${quoted(unfixable.map(({ id }) => id))}. Give another identifier before an expression reads it.`,
        '',
      ]
    : [];
  // With nothing changed, the title must not speak of a fix, nor the text advise Save As.
  // `left[0]` exists here because the caller makes sure that at least one of the three lists is
  // filled.
  if (!changed.length) {
    noticeInTurn('Identifiers that need attention', left[0]);
    return;
  }
  const lines = [
    ...changed,
    'Network display names are unchanged.',
    '',
    ...left,
    'We suggest Save As to keep the original file.',
  ];
  noticeInTurn('Fixed invalid identifiers on open', lines.join('\n'));
}

export function strippedSettingsNotice(networks: string[]): Notice {
  const [subject, verb] = networks.length === 1 ? ['Network', 'its'] : ['Networks', 'their'];
  return [
    'Per-network particle settings removed',
    `${subject} ${quoted(networks)} had ${verb} own particle settings (count, seed or target). ` +
      'Particle settings are model-level only now: one run mode (single shot or adaptive), one particle count, one target, one seed. ' +
      'Networks joined by one-way links share a count and combined networks share a budget, so a per-network value never held. ' +
      'A network still keeps its own engine choice (DD or TRAVEX).',
  ];
}

export const adaptiveModeNotice: Notice = [
  'Adaptive mode is now Run to precision',
  'This model was saved in adaptive mode. It now calculates as a single shot of 1,000 particles; its target and maximum have moved to the sign-off precision settings in Run to precision, on the Calculate menu, which climbs to them from the current result.',
];

export function keptNetworksNotice({ kept, casesRemoved }: Omit<ReleasedNetworks, 'model'>): Notice {
  const list = kept.map((name, i) => {
    // `casesRemoved` runs parallel to `kept`: entry i belongs to name i, so neither may be sorted
    // or filtered alone. A count of 0 drops the whole bracket.
    const cases = casesRemoved[i];
    const were = cases === 1 ? 'was' : 'were';
    return `“${name}”${cases ? ` (its ${counted(cases, 'analysis case')} ${were} removed)` : ''}`;
  });
  const change = kept.length === 1 ? 'is now an ordinary network' : 'are now ordinary networks';
  return [
    'Generated networks kept',
    `${counted(kept.length, 'generated network')} whose analysis was deleted ${change}: ${list.join(', ')}.`,
  ];
}

export function linkRolesNotice({ marked, notMarked }: Omit<LinkRoles, 'model'>): Notice {
  const roles = marked.map(({ node, network, role }) => `${node} in ${network} (${role})`);
  const reasons = notMarked.map(({ node, network, why }) => `${node} in ${network}: ${why}`);
  // An empty list leaves out its sentence, so the message may hold either one alone or both,
  // joined by a space.
  const parts = [
    ...(roles.length
      ? [`Nodes linked between networks are now marked as the links use them: ${roles.join('; ')}.`]
      : []),
    ...(reasons.length ? [`Not changed: ${reasons.join('; ')}.`] : []),
  ];
  return ['Link roles set from the links', parts.join(' ')];
}

function quoted(names: string[]) {
  const listed = names.slice(0, LISTED).map((name) => `“${name}”`);
  // Six names give five and a bare "…"; unlike the list of renames, this one does not say how many
  // are left.
  return [...listed, ...(names.length > LISTED ? ['…'] : [])].join(', ');
}
