/*
 * Exercises how a wallet gives out receive and change addresses and how a restored wallet finds
 * its funds again. Members made by createTestWallet send requests to the service, while payments
 * are put on the bed's chains directly or through fund. The restore tests share an order: pay,
 * forget, create the wallet anew, then scan or ask for an address. Scans go on after startScan has
 * answered, so their results are polled for.
 */
import { createTestWallet, fund, TestBed } from './testing';

let bed: TestBed;
beforeEach(() => {
  bed = new TestBed();
});
afterEach(() => bed.stop());

it('gives twenty addresses ahead of the last used one', async () => {
  const [member] = await createTestWallet(bed);
  // Asked for all at once, so the set of 20 also shows that no two requests were given the same
  // position.
  const addresses = await Promise.all(
    Array.from({ length: 20 }, () => member.ask('createAddress', {})),
  );
  expect(new Set(addresses.map(({ address }) => address)).size).toBe(20);
  const next = () => member.ask('createAddress', {});
  // Positions 0 to 19 are given and none is used: 19 - (-1) reaches the limit of 20.
  await expect(next()).rejects.toMatchObject({ code: 'MAIN_ADDRESS_GAP_REACHED' });
  // With position 0 used, 19 - 0 is below 20, which makes room for exactly one more: after m/0/20
  // the distance is 20 again.
  bed.chains.of('btc', 'livenet').fund(addresses[0].address, 1000n);
  expect(await next()).toMatchObject({ path: 'm/0/20' });
  await expect(next()).rejects.toMatchObject({ code: 'MAIN_ADDRESS_GAP_REACHED' });
  expect(await member.ask('getMainAddresses', { reverse: true, limit: 2 })).toMatchObject([
    { path: 'm/0/20' },
    { path: 'm/0/19' },
  ]);
});

it('gives a single-address wallet its one address, for change too', async () => {
  const [member] = await createTestWallet(bed, { singleAddress: true });
  const address = await fund(member, 100_000n);
  expect(await member.ask('createAddress', {})).toMatchObject({ address, path: 'm/0/0' });
  // Change goes back to m/0/0 here, so the balance still lists one address, and the history has to
  // count just the 5000 that left the wallet.
  await member.broadcast(await member.propose('1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', 5000n));
  const { byAddress } = await member.ask('getBalance', {});
  expect(byAddress).toMatchObject([{ address, path: 'm/0/0' }]);
  expect(await member.ask('getTxHistory', { skip: 0, limit: 1 })).toMatchObject([
    { action: 'sent', amount: '5000' },
  ]);
});

// Only bch has several members, whose keys all go into each address. Only btc spends, so it alone
// needs the scan to find change.
it.each([
  ['btc', 1, 1],
  ['bch', 2, 3],
  ['eth', 1, 1],
] as const)('finds the funds of a restored %s wallet of %i-of-%i again', async (coin, m, n) => {
  const members = await createTestWallet(bed, { coin, m, n });
  const [member] = members;
  const chain = bed.chains.of(coin, 'livenet');
  const amount = 10n ** (coin === 'eth' ? 18n : 6n);
  for (let i = 0; i < 12; i++) await member.ask('createAddress', {});
  const addresses = await member.ask('getMainAddresses', {});
  // Paying the last address makes the comparison of paths at the end meaningful: those before it
  // were never paid, yet have to come back as given.
  chain.fund(addresses.at(-1)!.address, amount);
  if (coin === 'btc') {
    await member.broadcast(await member.propose('1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', 5000n));
  }
  const { balance } = await member.ask('getStatus', {});

  bed.forgetAll();
  await member.createWallet();
  // Addresses derive from the velkers of all members, so the others must join before the scan. The
  // id is read after createWallet, as the wallet is a new one.
  for (const { velker } of members.slice(1)) {
    await bed.ask('joinWallet', { walletId: member.wallet.id, velker });
  }
  await member.ask('startScan', {});
  if (coin !== 'eth') {
    expect((await member.ask('getStatus', {})).wallet.scanStatus).toBe('running');
  }
  await vi.waitFor(async () => {
    const status = await member.ask('getStatus', {});
    expect(status).toMatchObject({ wallet: { scanStatus: 'success' }, balance });
  }, 30_000);
  expect((await member.ask('getMainAddresses', {})).map(({ path }) => path)).toEqual(
    addresses.map(({ path }) => path),
  );
});

it('sees a payment to an address that people were given before the wallet got lost', async () => {
  const [member] = await createTestWallet(bed);
  await fund(member, 1000n);
  const given = await member.ask('createAddress', {});
  const shown = await member.ask('createAddress', {});
  bed.forgetAll();
  await member.createWallet();
  // The payment was to m/0/0, so the scan leaves m/0/1, which is `given`, as the next address,
  // though m/0/2 had been handed out too.
  await member.ask('startScan', {});
  await vi.waitFor(async () => {
    expect((await member.ask('getStatus', {})).wallet.scanStatus).toBe('success');
  }, 30_000);
  // Whoever asks for one gets the first that nobody has paid, but never the one on screen.
  expect(await member.ask('createAddress', {})).toMatchObject(given);
  // With `after` at position 2, the service stores m/0/2 on the way and answers with the one
  // behind it. That is why the payment to `shown` below is noticed.
  expect(await member.ask('createAddress', { after: shown.path })).toMatchObject({ path: 'm/0/3' });

  bed.chains.of('btc', 'livenet').fund(shown.address, 5000n);
  await Promise.resolve();
  expect(await member.ask('getBalance', {})).toMatchObject({ totalAmount: '6000' });
  expect((await member.ask('getNotifications', { after: '0' })).notifications).toContainEqual(
    expect.objectContaining({ type: 'NewIncomingTx' }),
  );
  expect(await member.ask('createAddress', {})).toMatchObject({ path: 'm/0/4' });
});

it('gives no address again that a restored wallet has received at', async () => {
  const [member] = await createTestWallet(bed);
  await fund(member, 1000n);
  await fund(member, 1000n);
  bed.forgetAll();
  await member.createWallet();
  // No scan has run: createAddress itself finds positions 0 and 1 paid on the chain, stores both
  // and gives the next. The balance then includes them.
  expect(await member.ask('createAddress', {})).toMatchObject({ path: 'm/0/2' });
  expect(await member.ask('getBalance', {})).toMatchObject({ totalAmount: '2000' });
});

it('sends no change to where no scan would look, however many proposals wait', async () => {
  const [member] = await createTestWallet(bed);
  for (let i = 0; i < 21; i++) await fund(member, 100_000n);
  const paths = new Set<string>();
  // Proposals 1 to 20 take change positions 0 to 19. For the last one, next is 20 and lastUsed -1,
  // a distance of 21, so it shares m/1/0 instead of opening m/1/20.
  for (let i = 0; i < 21; i++) {
    const { change } = await member.propose('1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', 5000n);
    paths.add(change!.path);
  }
  expect(paths.size).toBe(20);
  expect(paths).toContain('m/1/19');
});

it('scans again when told, after a full disk has kept the end of a scan from being stored', async () => {
  const [member] = await createTestWallet(bed);
  const ends = (scanStatus: string) =>
    vi.waitFor(async () => {
      expect((await member.ask('getStatus', {})).wallet.scanStatus).toBe(scanStatus);
    }, 30_000);
  const freeDisk = bed.fillDisk();
  await member.ask('startScan', {});
  // The disk has to stay full until the error shows; freed sooner, the first scan could still
  // succeed.
  await ends('error');
  freeDisk();
  await member.ask('startScan', {});
  await ends('success');
});

it('takes a scan up again after a restart', async () => {
  const [member] = await createTestWallet(bed);
  await member.ask('startScan', {});
  // Nothing asks for a scan after this, so success can only come from the one begun before.
  bed.restart();
  await vi.waitFor(async () => {
    expect((await member.ask('getStatus', {})).wallet.scanStatus).toBe('success');
  }, 30_000);
});
