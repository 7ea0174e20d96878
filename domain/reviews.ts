/** In characters. */
export const REVIEW_LIMITS = { title: 120, body: 4000 } as const;

/** What a user thinks of the application; there is one for each. */
export interface AppReview {
  title: string;
  body: string;
  /** One to five stars. */
  rating: number;
  /** "pending" until it is published. */
  status: string;
}
