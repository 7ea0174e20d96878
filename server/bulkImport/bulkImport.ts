import type { AliasResolution } from '#domain/bulkImport';
import { findMerchant } from '#domain/catalogue/findMerchant';
import { namesIssuer } from '#domain/ledger/cardMovements';
import { Household } from '#server/bankPayments/household';
import { PayeeMemory } from '#server/bankPayments/payeeMemory';
import type { Field } from '#server/core/context';
import { recordOf, textOf } from '#server/core/input';
import { iconHashOf } from '#server/merchants/catalogue/catalogue';
import { filePaymentsMigrations } from './filePayments';
import { importRows } from './importedRows';
import { findKnownPayments } from './knownPayments';
import { deleteMapping, mappingKeysMigration, mappingsMigration, readMappings, saveMapping } from './savedMappings';

/** The name alone, or with more words that may mean another one. */
const confidence = { sure: 98, likely: 92 };

/** Payments from a bank's file. */
export const bulkImport: Field = {
  name: 'bulkImport',
  migrations: [mappingsMigration, mappingKeysMigration, ...filePaymentsMigrations],
  routes(routes, context) {
    const { store, now } = context;

    routes.read('GET /api/bulk-import/mappings', ({ user }) => ({ mappings: readMappings(store, user.id) }));

    routes.write('POST /api/bulk-import/mappings', ({ user, body }, raise) => {
      const id = saveMapping(store, user.id, body, now());
      raise('bulkImportMap');
      const mappings = readMappings(store, user.id);
      return { mappings, mapping: mappings.find((mapping) => mapping.id === id)! };
    });

    routes.write('POST /delete/bulk-import/mapping', ({ user, body }, raise) => {
      deleteMapping(store, user.id, body.id);
      raise('bulkImportMap');
      return { mappings: readMappings(store, user.id) };
    });

    routes.write('POST /api/bulk-import/transactions', ({ user, body }, raise) => importRows(context, user.id, body, raise));

    routes.query('POST /api/bulk-import/known', ({ user, body }) => ({ found: findKnownPayments(store, user.id, body.payments) }));

    routes.query('POST /api/merchant-icons/resolve-aliases', ({ user, body }) => {
      const rows = Array.isArray(body.rows) ? body.rows.map(recordOf) : [];
      const resolutions = rows.flatMap((row): AliasResolution[] => {
        const region = textOf(row.region) || textOf(body.region);
        const found = findMerchant(textOf(row.merchant), region);
        // Nobody buys at the bank behind a shop's card.
        if (!found || namesIssuer(textOf(row.merchant))) return [];
        const { name, category } = found.merchant;
        const score = found.isSure ? confidence.sure : confidence.likely;
        return [{ id: textOf(row.id), resolution: { name, category, region, confidence: score, merchant_icon_hash: iconHashOf(name) } }];
      });
      const household = new Household(store, user.id);
      const recall = ({ id, merchant }: (typeof rows)[number]) => {
        const memory = new PayeeMemory(household, { counterparty: textOf(merchant) });
        if (memory.payments.length === 0) return [];
        // Who only ever pays the user has a name, too.
        const { merchant: name = memory.habit('Income').merchant, category } = memory.habit('Spending');
        return [{ id: textOf(id), billedCard: memory.billedCard, merchant: name, category }];
      };
      // Each look of its own would open the file anew, and a bank's file has thousands.
      const known = store.transaction(() => rows.flatMap(recall))();
      return { resolutions, known, names: household.names };
    });
  },
};
