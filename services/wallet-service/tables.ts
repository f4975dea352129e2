/**
 * The tables of the wallet service, step by step. A released step stays as it is; a change is a new
 * one. Amounts are digits, as those of eth pass what a column of whole numbers holds.
 */
export const TABLES = [
  `
  CREATE TABLE wallets (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    coin TEXT NOT NULL,
    network TEXT NOT NULL,
    m INTEGER NOT NULL,
    n INTEGER NOT NULL,
    addressType TEXT NOT NULL,
    singleAddress INTEGER NOT NULL,
    pubKey TEXT NOT NULL,
    createdOn INTEGER NOT NULL,
    scanStatus TEXT
  ) STRICT;

  -- Members in the order of joining.
  CREATE TABLE velkers (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    walletId TEXT NOT NULL REFERENCES wallets,
    name TEXT NOT NULL,
    xPubKey TEXT NOT NULL,
    requestPubKey TEXT NOT NULL,
    signature TEXT NOT NULL,
    personal TEXT,
    preferences TEXT NOT NULL DEFAULT '{}'
  ) STRICT;
  CREATE INDEX velkersOfWallet ON velkers (walletId);

  -- branch 0 receives, 1 takes change. An address is used once a transaction has paid it.
  CREATE TABLE addresses (
    walletId TEXT NOT NULL REFERENCES wallets,
    branch INTEGER NOT NULL,
    position INTEGER NOT NULL,
    address TEXT NOT NULL,
    createdOn INTEGER NOT NULL,
    used INTEGER NOT NULL,
    PRIMARY KEY (walletId, branch, position)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX addressTexts ON addresses (address);

  -- payment: what is settled at the creation, as JSON.
  CREATE TABLE proposals (
    id TEXT PRIMARY KEY,
    walletId TEXT NOT NULL REFERENCES wallets,
    creatorId TEXT NOT NULL,
    createdOn INTEGER NOT NULL,
    status TEXT NOT NULL,
    payment TEXT NOT NULL,
    signature TEXT,
    rawTx TEXT,
    txid TEXT,
    senderId TEXT,
    broadcastedOn INTEGER
  ) STRICT;
  CREATE INDEX openProposals ON proposals (walletId, createdOn)
    WHERE status IN ('temporary', 'pending', 'accepted');
  CREATE INDEX proposalsByTxid ON proposals (txid);

  CREATE TABLE actions (
    proposalId TEXT NOT NULL REFERENCES proposals ON DELETE CASCADE,
    velkerId TEXT NOT NULL,
    type TEXT NOT NULL,
    createdOn INTEGER NOT NULL,
    signatures TEXT,
    position INTEGER PRIMARY KEY,
    UNIQUE (proposalId, velkerId)
  ) STRICT;

  CREATE TABLE notes (
    walletId TEXT NOT NULL REFERENCES wallets,
    txid TEXT NOT NULL,
    body TEXT NOT NULL,
    editedBy TEXT NOT NULL,
    editedOn INTEGER NOT NULL,
    PRIMARY KEY (walletId, txid)
  ) STRICT, WITHOUT ROWID;

  -- audience: a wallet's id, a chain such as btc/livenet, or * for everyone.
  -- Without recipientId it is for all members.
  CREATE TABLE notifications (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    audience TEXT NOT NULL,
    type TEXT NOT NULL,
    createdOn INTEGER NOT NULL,
    creatorId TEXT,
    recipientId TEXT,
    data TEXT NOT NULL
  ) STRICT;
  CREATE INDEX notificationsOfAudience ON notifications (audience, id);

  CREATE TABLE pushTokens (
    velkerId TEXT NOT NULL,
    token TEXT NOT NULL,
    platform TEXT,
    packageName TEXT,
    PRIMARY KEY (velkerId, token)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE awaitedConfirmations (
    txid TEXT NOT NULL,
    velkerId TEXT NOT NULL,
    PRIMARY KEY (txid, velkerId)
  ) STRICT, WITHOUT ROWID;

  -- What waits for the push service and the mail server.
  CREATE TABLE pushes (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    token TEXT NOT NULL,
    platform TEXT,
    packageName TEXT,
    message TEXT NOT NULL
  ) STRICT;
  CREATE TABLE mails (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    email TEXT NOT NULL,
    subject TEXT NOT NULL,
    body TEXT NOT NULL
  ) STRICT;

  CREATE TABLE serverMessages (
    id TEXT PRIMARY KEY,
    priority REAL NOT NULL,
    message TEXT NOT NULL
  ) STRICT;

  -- The last event of each chain that was handled.
  CREATE TABLE chainEvents (
    coin TEXT NOT NULL,
    network TEXT NOT NULL,
    last INTEGER NOT NULL,
    PRIMARY KEY (coin, network)
  ) STRICT, WITHOUT ROWID;
  `,
  // No one can join the wallets of before, which have none.
  `ALTER TABLE wallets ADD COLUMN termsSignature TEXT NOT NULL DEFAULT ''`,
  `ALTER TABLE proposals ADD COLUMN handedOverOn INTEGER`,
  `ALTER TABLE velkers ADD COLUMN proof TEXT`,
  `
  ALTER TABLE velkers ADD COLUMN handedKey TEXT;

  -- An ended wallet stays, as a late request would else make it again.
  ALTER TABLE wallets ADD COLUMN ended INTEGER NOT NULL DEFAULT 0;

  -- Who has left. Their keys are gone, so no late request may bring them back.
  CREATE TABLE departures (
    walletId TEXT NOT NULL REFERENCES wallets,
    velkerId TEXT NOT NULL,
    PRIMARY KEY (walletId, velkerId)
  ) STRICT, WITHOUT ROWID;
  `,
  // 0 for an address that is only watched.
  `ALTER TABLE addresses ADD COLUMN given INTEGER NOT NULL DEFAULT 1`,
  // When a member told of a note again that the service had lost.
  `ALTER TABLE notes ADD COLUMN toldOn INTEGER`,
  // Ids go on behind those of a service that lost its data: clients have them, and ask for later ones.
  `INSERT INTO notifications (id, audience, type, createdOn, data)
     VALUES (unixepoch() * 1000, '', 'Beginning', unixepoch(), '{}')`,
  // One output that each deleted payment would spend of which a merchant may have kept a copy.
  `CREATE TABLE exposedOutputs (
     walletId TEXT NOT NULL REFERENCES wallets,
     outpoint TEXT NOT NULL,
     PRIMARY KEY (walletId, outpoint)
   ) STRICT, WITHOUT ROWID`,
  // Payments of eth of which the wallet was not told yet.
  `CREATE TABLE awaitedEther (
     txid TEXT NOT NULL,
     walletId TEXT NOT NULL REFERENCES wallets,
     data TEXT NOT NULL,
     PRIMARY KEY (txid, walletId)
   ) STRICT, WITHOUT ROWID`,
];
