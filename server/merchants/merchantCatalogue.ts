import { iconFaults, type IconFault } from '#domain/merchants';
import { merchantTile } from '#domain/merchantTiles';
import { sendSign } from '#server/consent/sign';
import type { Field } from '#server/core/context';
import { textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { Catalogue } from './catalogue/catalogue';
import { lookUpMerchants } from './lookup';

/** Merchants that everybody may have to do with, with their icons and what users say of those. */
export const merchantCatalogue: Field = {
  name: 'merchantCatalogue',
  migrations: [
    {
      name: 'merchant-icon-reports-1',
      sql: `CREATE TABLE merchant_icon_reports (
              user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
              hash TEXT NOT NULL,
              name TEXT NOT NULL,
              region TEXT NOT NULL,
              reason TEXT NOT NULL,
              at TEXT NOT NULL,
              PRIMARY KEY (user_id, hash, name, region, reason)
            ) STRICT, WITHOUT ROWID;`,
    },
  ],
  routes(routes, { store, now }) {
    routes.query('POST /search/lookup', ({ body }) => ({ ...lookUpMerchants(body) }));

    routes.write('POST /merchant-icons/report', ({ user, body }) => {
      const [name, region] = [textOf(body.name).trim(), textOf(body.region).trim()];
      const [hash, reason] = [textOf(body.image_hash), textOf(body.reason)];
      if (!iconFaults.includes(reason as IconFault)) throw new Refusal('Choose what is wrong with the icon.');
      if (!/^[0-9a-f]{32}$/.test(hash) || !name || !region || name.length > 200 || region.length > 100)
        throw new Refusal('This icon could not be identified.');
      store
        .prepare('INSERT OR IGNORE INTO merchant_icon_reports (user_id, hash, name, region, reason, at) VALUES (?, ?, ?, ?, ?, ?)')
        .run(user.id, hash, name, region, reason, now().toISOString());
    });

    routes.server.get<{ Params: { file: string } }>('/merchants/:file', ({ params }, reply) => {
      const merchant = Catalogue.withIcon(params.file.replace(/\.webp$/, ''));
      if (!merchant) return reply.code(404).send({ success: false, message: 'Not found' });
      return sendSign(reply, merchant.name, merchantTile(merchant.name));
    });
  },
};
