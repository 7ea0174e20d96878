/** GET `/api/financial/activity`: the user's changes to their money, newest first. */
export interface ActivityReply {
  entries: ActivityEntry[];
  pagination: { hasNext: boolean; offset: number };
}

export interface ActivityEntry {
  id: number;
  /** What was done to what, then the name: "Added spending: Tesco". */
  title: string;
  /** A short detail, such as the category. */
  summary: string;
  amount: number | null;
  /** `spending`, `income`, `credit_repayment`, `loan_repayment`, `rest_easy`, … */
  entityType: string;
  operation:
    | 'created'
    | 'updated'
    | 'deleted'
    | 'funded'
    | 'taken'
    | 'refinanced'
    | 'target_updated'
    | 'bulk_updated'
    | 'bulk_deleted'
    | 'bulk_imported';
  timestamp: string;
  /** What differs before and after, with amounts as the API writes them. */
  metadata: Record<string, unknown>;
}
