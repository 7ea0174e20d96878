import type { StepAction } from './stepActions';

/** One picture of a tour: what is lit, and what is said about it. */
export interface TourStep {
  /** May also name something inside an open list. */
  selector?: string;
  /** Lit where the selector finds nothing to see. */
  fallback?: string;
  title: string;
  /** Plain text; line breaks show. */
  description: string;
  example?: string;
  /** Brings the workspace to what the step talks about. */
  action: StepAction;
  /** A step about nothing in particular stands in the middle of the window. */
  placement?: 'centre';
}
