/*
 * Gathers in one answer what a client shows of a wallet, and keeps the operator's messages that
 * are part of it. These are stored whole as JSON, and each status reads them afresh, so a new list
 * shows with the next request.
 */
import type { WireServerMessage, WireStatus } from '../../wallet-client/wire';
import { getBalance } from './funds';
import { openProposals, toWireProposal } from './proposal-store';
import type { Member, Service } from './service';
import { getWallet, preferencesOf } from './wallets';

export function getStatus(service: Service, member: Member): WireStatus {
  const { id, scanStatus } = member.wallet;
  return {
    wallet: { ...getWallet(service, member), scanStatus },
    balance: getBalance(service, member),
    pendingTxps: openProposals(service, id).map((txp) => toWireProposal(service, member, txp)),
    preferences: preferencesOf(member),
    serverMessages: serverMessages(service),
  };
}

function serverMessages(service: Service): WireServerMessage[] {
  return service.db
    .sql('SELECT message FROM serverMessages ORDER BY priority')
    .all()
    .map(({ message }) => JSON.parse(message as string) as WireServerMessage);
}

/** What the operator tells on every home screen. The list takes the place of the one before. */
export function setServerMessages(service: Service, messages: readonly WireServerMessage[]): void {
  // An empty list just clears the table. Two messages with the same id break its primary key, and
  // the insert throws.
  service.db.write(() => {
    service.db.sql('DELETE FROM serverMessages').run();
    for (const message of messages) {
      // The priority also gets a column of its own, so the query can sort by it, lowest first.
      service.db
        .sql('INSERT INTO serverMessages VALUES (?, ?, ?)')
        .run(message.id, message.priority, JSON.stringify(message));
    }
  });
}
