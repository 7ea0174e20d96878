export interface Position {
  x: number;
  y: number;
}

export interface BlockCondition {
  id: string;
  value: string;
  /** "DD/MM/YYYY"; empty is open. */
  from: string;
  to: string;
}

/** Lets some rows of a column through and says what they are. */
export interface ConditionBlock {
  id: string;
  position: Position;
  collapsed: boolean;
  conditions: BlockCondition[];
}

/** Gives every row the same value. */
export interface LabelBlock {
  id: string;
  text: string;
  /** The first of `values`. */
  value: string;
  values: string[];
  collapsed: boolean;
  /** Beside which target it stands until the user moves it. */
  autoAlignTarget: string;
  position: Position;
}

/** Rows with one of these values in a column aren't payments. */
export interface LeftOutValues {
  column: string;
  values: string[];
  /** They name merchants. A bank that writes the day beside a merchant has another text for it next month. */
  areNames?: true;
}

/** How a bank's file was mapped, in a form that next month's file can follow. */
export interface MappingContent {
  version: 1;
  csvFileName: string;
  headers: { id: string; label: string; position: Position }[];
  connections: { source: string; target: string }[];
  labelBlocks: LabelBlock[];
  conditionBlocks: ConditionBlock[];
  leftOut: LeftOutValues[];
}

export interface SavedMapping extends MappingContent {
  id: string;
  title: string;
  /** ISO 8601 in UTC. */
  savedAt: string;
}

export const longestMappingTitle = 80;
