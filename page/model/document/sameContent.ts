import type { Case, Model } from '../../../common/document/documentTypes';
import { type Digest, digestOfData, digestText, sumOf } from '../basis/digests';
import { withoutResults } from '../storage/recoverySnapshots';

/** Whether the models differ in nothing but figures, which come and go by themselves, and the order of their lists. */
export function hasSameContent(model: Model, other: Model): boolean {
  const [one, two] = [model, other].map(withoutResults);
  const members = Object.keys({ ...one, ...two }) as (keyof Model)[];
  return members.every(
    (member) => one[member] === two[member] || contentText(one[member]) === contentText(two[member]),
  );
}

function contentText(member: unknown): string {
  return digestText(Array.isArray(member) ? sumOf(member.map(itemDigest)) : digestOfData(member));
}

function itemDigest({ observations = [], ...item }: Partial<Case>): Digest {
  return sumOf([digestOfData(item), ...observations.map(digestOfData)]);
}
