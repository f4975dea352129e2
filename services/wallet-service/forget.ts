import type { FastifyInstance } from 'fastify';
import type { Service } from './service';

/** `POST /forget` lets the service lose all wallets while the chains go on, for tests. */
export function addForgetRoute(app: FastifyInstance, { db }: Service): void {
  app.post('/forget', () => {
    db.write(() => {
      db.sql('PRAGMA defer_foreign_keys = ON').run();
      const tables = db
        .sql(
          `SELECT name FROM sqlite_schema
           WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name <> 'chainEvents'`,
        )
        .all();
      for (const { name } of tables) db.sql(`DELETE FROM ${name as string}`).run();
    });
    return {};
  });
}
