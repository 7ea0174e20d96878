import { html, type Markup } from '#core/markup';

interface CategoryCard {
  index: number;
  name: string;
  /** Where it stands; income has no buckets. */
  bucket?: string;
  isProtected?: boolean;
  transactionCount: number;
}

export function categoryCard({ index, name, bucket = '', isProtected = false, transactionCount }: CategoryCard): Markup {
  const type = bucket ? 'spendingBucket' : 'catIncome';
  const usage = `${transactionCount} transaction${transactionCount === 1 ? '' : 's'} use ${name}`;
  const removal = isProtected ? 'Required category cannot be removed' : `Remove ${name}`;
  const kind = bucket ? 'bucketCategoryCard' : 'incomeCategoryCard';
  return html`<div class="userCategory categoryDragCard ${kind}${isProtected ? ' is-protected' : ''}" data-name="${name}" data-type="${type}" data-bucket="${bucket}">
    <i class="categoryDragHandle icon-grip-vertical" aria-hidden="true"></i>
    <span class="userCatIndex">${String(index).padStart(2, '0')}</span>
    <span class="userCatType truncate" title="${name}">${name}</span>
    ${isProtected ? html`<span class="userCatNote caption">Required category</span>` : ''}
    <button class="deleteCategory button-icon" type="button" data-type="${type}" data-name="${name}" data-bucket="${bucket}"
      data-protected="${isProtected}" aria-disabled="${isProtected}" aria-label="${removal}" title="${removal}"${isProtected ? ' disabled' : ''}><i class="icon-bin"></i></button>
    <span class="categoryUsageBadge muted" title="${usage}" aria-label="${usage}">${transactionCount}</span>
  </div>`;
}

export function emptyCategoryBucket(label: string): Markup {
  return html`<p class="categoryBucketEmpty caption">No ${label.toLowerCase()} categories yet.</p>`;
}
