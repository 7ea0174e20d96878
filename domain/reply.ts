import type { ResourceVersions } from './resources';

/** What the server answers to every request; the resource's own fields stand beside these. */
export interface ApiReply {
  success: boolean;
  /** On a refusal: words for the user. */
  message?: string;
  code?: string | number;
  resourceVersions?: ResourceVersions;
  csrfToken?: string;
}
