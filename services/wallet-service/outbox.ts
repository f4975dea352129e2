import { createHash } from 'node:crypto';
import type { Service } from './service';

/** Goes to one device. All values are texts, as push services want them. */
export interface Push {
  token: string;
  platform: string | null;
  packageName: string | null;
  message: Record<string, string>;
}

export interface Mail {
  email: string;
  subject: string;
  body: string;
}

/**
 * Queues a message for each device on which the member subscribed. Nobody hears of a wallet in which they
 * can't act: strangers may have put them there.
 */
export function push(
  service: Service,
  velkerId: string,
  walletId: string,
  message: Record<string, string>,
): void {
  // The push service must not learn the wallet's id.
  const hashedId = createHash('sha256').update(walletId).digest('hex');
  service.db
    .sql(
      `INSERT INTO pushes (token, platform, packageName, message)
       SELECT token, platform, packageName, ? FROM pushTokens JOIN velkers ON id = velkerId
       WHERE velkerId = ? AND walletId = ?`,
    )
    .run(JSON.stringify({ ...message, walletId: hashedId }), velkerId, walletId);
}

export function mail(service: Service, { email, subject, body }: Mail): void {
  service.db
    .sql('INSERT INTO mails (email, subject, body) VALUES (?, ?, ?)')
    .run(email, subject, body);
}

/** What waits for the push service, oldest first. Nothing here delivers it. */
export function queuedPushes(service: Service): Push[] {
  return service.db
    .sql('SELECT token, platform, packageName, message FROM pushes ORDER BY id')
    .all()
    .map((row) => ({
      ...(row as unknown as Push),
      message: JSON.parse(row['message'] as string) as Push['message'],
    }));
}

export function queuedMails(service: Service): Mail[] {
  const rows = service.db.sql('SELECT email, subject, body FROM mails ORDER BY id').all();
  return rows as unknown as Mail[];
}
