import type { FastifyInstance } from 'fastify';
import type { Service } from './service';

/** `POST /forget` lets the service lose all wallets while the chains go on, for tests. */
export function addForgetRoute(app: FastifyInstance, service: Service): void {
  app.post('/forget', () => {
    const { db, histories, balances } = service;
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
    // They don't outlive the process of a service that has lost its data.
    histories.clear();
    balances.clear();
    return {};
  });
}
