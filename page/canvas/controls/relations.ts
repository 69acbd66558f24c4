/*
 * Tables of the relations that a trace can show, each with its label, icon and the name used in a
 * command's id. The list for nodes is built from the one for networks, so an entry added there
 * turns up in both.
 */
import {
  ArrowBidirectionalUpDownRegular,
  ArrowCircleDownRegular,
  ArrowCircleUpRegular,
  ArrowDownRegular,
  ArrowUpRegular,
  type FluentIcon,
  TargetRegular,
} from '@fluentui/react-icons';
import type { NetworkRelation, NodeRelation } from '../../model/views/highlights';

/**
 * The type parameter ties each table to the relations its kind of element knows, so a wrong
 * relation does not compile.
 */
interface Traced<Relation> {
  relation: Relation;
  label: string;
  icon: FluentIcon;
  /** What its command's id ends with. */
  name: string;
}

/** Whom of a network's relatives a trace can show, in the order of menus and ribbon. */
export const NETWORK_RELATIONS: Traced<NetworkRelation>[] = [
  { relation: 'parents', label: 'Show parents', icon: ArrowUpRegular, name: 'Parents' },
  { relation: 'children', label: 'Show children', icon: ArrowDownRegular, name: 'Children' },
  {
    relation: 'neighbours',
    label: 'Show parents and children',
    icon: ArrowBidirectionalUpDownRegular,
    name: 'Neighbours',
  },
  { relation: 'ancestors', label: 'Show ancestors', icon: ArrowCircleUpRegular, name: 'Ancestors' },
  { relation: 'descendants', label: 'Show descendants', icon: ArrowCircleDownRegular, name: 'Descendants' },
];

/**
 * Nodes have the same relations in the same order, with the Markov blanket last.
 */
export const NODE_RELATIONS: Traced<NodeRelation>[] = [
  ...NETWORK_RELATIONS,
  { relation: 'blanket', label: 'Show Markov blanket', icon: TargetRegular, name: 'Blanket' },
];
