// An entity's relations under the labels of their kinds, each other entity once in a group.
import type { EntityRelation } from "../generated/commands";
import { relationLabel } from "./relationKinds";

export function groupRelations(relations: EntityRelation[]): { label: string; members: EntityRelation[] }[] {
  const groups = new Map<string, EntityRelation[]>();
  for (const relation of relations) {
    const label = relationLabel(relation.relationKind);
    const members = groups.get(label) ?? [];
    if (!members.some(({ otherId }) => otherId === relation.otherId)) members.push(relation);
    groups.set(label, members);
  }
  return [...groups]
    .map(([label, members]) => ({ label, members }))
    .sort((a, b) => a.label.localeCompare(b.label));
}
