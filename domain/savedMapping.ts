interface Position {
  x: number;
  y: number;
}

/** How a bank's file was mapped, in a form that next month's file can follow. */
export interface MappingContent {
  version: 1;
  csvFileName: string;
  headers: { id: string; label: string; position: Position }[];
  connections: { source: string; target: string }[];
  labelBlocks: {
    id: string;
    text: string;
    value: string;
    values: string[];
    collapsed: boolean;
    autoAlignTarget: string;
    position: Position;
  }[];
  conditionBlocks: {
    id: string;
    collapsed: boolean;
    position: Position;
    conditions: { id: string; value: string; from: string; to: string }[];
  }[];
  /** Rows with one of these values in a column aren't payments. */
  leftOut: { column: string; values: string[] }[];
}

export interface SavedMapping extends MappingContent {
  id: string;
  title: string;
  /** ISO 8601 in UTC. */
  savedAt: string;
}

export const longestMappingTitle = 80;
