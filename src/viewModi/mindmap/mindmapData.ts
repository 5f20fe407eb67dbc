import type { ListElement, Uuid } from '../../shared/records';
import { Document, type DocumentRecord } from './bravinet/model';

/** The value of a Hierarchy field. Null after the map was cleared. */
export interface MindmapData {
  mindmapDocument?: DocumentRecord;
  nodeIdToEntryUuidMap?: Record<string, Uuid>;
}

export const getMindmapData = (field: ListElement) => (field.elementData?.mindmapData ?? null) as MindmapData | null;

export const getEntryUuids = (data: MindmapData | null) => Object.values(data?.nodeIdToEntryUuidMap ?? {});

/** Throws if the document is unreadable. The library would replace it with a new one, and the next save would destroy it. */
export function assertReadable(data: MindmapData | null) {
  if (data?.mindmapDocument || getEntryUuids(data).length > 0) Document.fromObject(data!.mindmapDocument!);
}

/** Prefers colours that no stored branch has. `requests` is the number of colours returned so far. */
export function chooseBranchColor(palette: readonly string[], data: MindmapData | null, requests: number) {
  const used = data?.mindmapDocument?.mindmap.root.children.map(({ branchColor }) => branchColor) ?? [];
  const free = palette.filter((color) => !used.includes(color));
  const pool = free.length > 0 ? free : palette;
  return pool[(used.length + requests) % pool.length];
}
