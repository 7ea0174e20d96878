import { findMerchantIconEntry } from '#core/ledger/merchantIcons';
import { MerchantResolver } from '#core/merchants/merchantResolver';
import { categoriesOf } from '#core/merchants/ownMerchants';
import { pause } from '#core/motion/motion';
import type { AliasRow, AliasResolution, KnownPayee } from '#domain/bulkImport';
import { namesIssuer } from '#domain/ledger/cardMovements';
import { compactKey } from '#domain/merchants';
import { MappedRows } from '../rows/mappedRows';
import { getMerchantGroups } from '../rows/merchantGroups';
import type { LedgerMode } from '../session/attributes';
import { getConnectionSources } from '../session/connections';
import type { CsvValue, ImportSession } from '../session/importSession';
import { getLabelBlock } from '../session/items';
import { getImportRegions } from '../session/labels';
import {
  changeMerchantChoice,
  getMerchantCategoryValue,
  getMerchantValueOriginalName,
  getValidCategory,
  shareCategories,
} from '../session/merchantChoices';
import type { ImportWorkspace } from '../workspace';

/** What one request holds for certain. */
const mostAtOnce = 20_000;
/** Below it, a merchant is rather another one. */
const merchantResolverMatchThreshold = 90;

/** A column may say it for each merchant, as long as all payments there agree. */
function findRegions(session: ImportSession, rows: MappedRows): (value: CsvValue) => string {
  const [usual] = getImportRegions(session);
  const [source = ''] = getConnectionSources(session, 'region');
  const found = new Map<CsvValue, string>();
  for (const row of getLabelBlock(session, source) ? [] : rows.visible) {
    const value = rows.getMerchantValue(row);
    const region = rows.getText('region', row);
    if (value && region) found.set(value, [undefined, region].includes(found.get(value)) ? region : '');
  }
  return (value) => found.get(value) || usual;
}

/** Names the merchants that nobody has named yet, from what the user's own ledger knows and then from the server. */
export async function resolveMerchants({ session, service }: ImportWorkspace): Promise<string> {
  const mapped = new MappedRows(session);
  const regionOf = findRegions(session, mapped);
  const groups = getMerchantGroups(session, mapped);
  const open = groups.flatMap(({ values }) => values).filter((value) => !session.merchants.has(value.key));
  const unsure = await nameAllFromLedger(session, open, new MerchantResolver(service), regionOf);
  // The catalogue also says whether it knows the ledger's name: "Uber" beside "Uber Eats", but no "Hastings" beside "Hastings Direct".
  const ownNames = new Map(unsure.map((value) => [session.merchants.get(value.key)?.name ?? '', regionOf(value)]));
  ownNames.delete('');
  const rows: AliasRow[] = [
    ...[...ownNames].map(([merchant, region]) => ({ id: ownId(merchant), merchant, region })),
    ...open.map((value) => ({ id: value.id, merchant: getMerchantValueOriginalName(value), region: regionOf(value) })),
  ].slice(0, mostAtOnce);
  const reply = await service.resolveMerchantAliases({ region: getImportRegions(session)[0], rows }).catch(() => null);
  session.accountNames = reply?.names ?? session.accountNames;
  nameFromCatalogue(session, unsure, reply?.resolutions ?? []);
  takeKnown(session, open, reply?.known ?? []);
  for (const { values } of getMerchantGroups(session, mapped)) if (values.length > 1) shareCategories(session, values);
  const matched = groups.filter(({ values, modes }) =>
    modes.some((mode) => mode !== 'creditRepayment' && getMerchantCategoryValue(session, values[0], mode)),
  ).length;
  if (matched > 1) return `${matched} merchant values matched to categories. Review the remaining values.`;
  if (matched === 1) return '1 merchant value matched to a category. Review the remaining values.';
  if (!reply?.success) return 'Merchant aliases could not be checked. Choose categories for merchant values.';
  return 'Choose categories for merchant values.';
}

/** Answers those that the catalogue may know better. */
async function nameAllFromLedger(
  session: ImportSession,
  values: readonly CsvValue[],
  local: MerchantResolver,
  regionOf: (value: CsvValue) => string,
): Promise<CsvValue[]> {
  const unsure: CsvValue[] = [];
  let lastPause = performance.now();
  for (const value of values) {
    const known = nameFromLedger(session, value, local, regionOf(value));
    if (compactKey(known) !== compactKey(getMerchantValueOriginalName(value))) unsure.push(value);
    // A file may hold tens of thousands, and the window has to go on answering.
    if (performance.now() - lastPause < 30) continue;
    await pause();
    lastPause = performance.now();
  }
  return unsure;
}

function nameFromCatalogue(session: ImportSession, unsure: readonly CsvValue[], resolutions: readonly AliasResolution[]): void {
  const byId = new Map(unsure.map((value) => [value.id, value]));
  const listed = new Set(
    resolutions.filter(({ id, resolution }) => id === ownId(resolution.name)).map(({ resolution }) => compactKey(resolution.name)),
  );
  for (const { id, resolution } of resolutions) {
    const value = byId.get(id);
    if (!value || resolution.confidence < merchantResolverMatchThreshold) continue;
    // "Uber Eats" is another merchant than the "Uber" that the ledger knows.
    const [known, found] = [session.merchants.get(value.key)?.name ?? '', resolution.name].map(compactKey);
    if (!session.merchants.has(value.key) || (known !== found && found.startsWith(known) && listed.has(known)))
      nameAs(session, value, resolution);
  }
}

/** What the ledger says of a merchant counts for more than whatever its text looks like. */
function takeKnown(session: ImportSession, values: readonly CsvValue[], known: readonly KnownPayee[]): void {
  const byId = new Map(values.map((value) => [value.id, value]));
  for (const { id, merchant: name, category: spending, billedCard } of known) {
    const value = byId.get(id);
    if (value && billedCard) changeMerchantChoice(session, value, { billedCard });
    if (!value || !name) continue;
    const hash = findMerchantIconEntry(name)?.hash ?? '';
    changeMerchantChoice(session, value, { name, hash, categories: { ...findCategories(name), ...(spending && { spending }) } });
  }
}

const ownId = (name: string) => `ledger:${compactKey(name)}`;

/** Answers with the merchant of the ledger. A text without letters names nobody, though it may stand inside a name. */
function nameFromLedger(session: ImportSession, value: CsvValue, local: MerchantResolver, region: string): string {
  const text = getMerchantValueOriginalName(value);
  const known = /\p{L}/u.test(text) ? local.getLocalMerchant(text, region) : {};
  if (!known.name || !known.category) return '';
  // "TESCO BANK CREDIT CARD" is no shopping at Tesco.
  if (namesIssuer(text) && !namesIssuer(known.name)) return '';
  // "Shop" may be a part of many names: it then shares their category at the most.
  const isNamed = [known.name, ...(known.aliases ?? [])].some((name) => compactKey(text).includes(compactKey(name)));
  const changes = isNamed ? { name: known.name, hash: known.hash ?? '' } : {};
  changeMerchantChoice(session, value, { category: known.category, categories: findCategories(known.name), ...changes });
  return known.name;
}

/** The last payment may have been a refund, which has a category of its own. */
function findCategories(merchant: string): Partial<Record<LedgerMode, string>> {
  const filed = categoriesOf(merchant);
  const find = (mode: LedgerMode) => filed.map((category) => getValidCategory(category, mode)).find(Boolean);
  const [spending, income] = [find('spending'), find('income')];
  return { ...(spending && { spending }), ...(income && { income }) };
}

function nameAs(session: ImportSession, value: CsvValue, resolution: AliasResolution['resolution']): void {
  const { name, category, merchant_icon_hash: hash } = resolution;
  changeMerchantChoice(session, value, { name, hash, category, categories: findCategories(name) });
}
