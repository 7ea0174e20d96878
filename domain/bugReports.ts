/** In characters. */
export const BUG_REPORT_LIMITS = { title: 120, body: 4000, diagnostics: 500_000 } as const;

export interface BugReport {
  title: string;
  body: string;
  /** Facts about the page; never what the user has in it. */
  diagnostics: object;
}
